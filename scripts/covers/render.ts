import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { createCanvas, GlobalFonts, Path2D } from '@napi-rs/canvas';
import sharp from 'sharp';
import { createBrush, type Scene } from './kit/brush';
import { HEIGHT, WIDTH } from './kit/geometry';
import { PICTURES } from './pictures';
import { HOUSE_FONT } from './scenes/house';

/** 4404 × 3000 pixels keep 300 ppi after the templates' crop for A5 and for 6 × 9 in. */
const PIXELS_PER_UNIT = 3;
/** Twice as wide as a tile of the gallery. */
const SMALL_WIDTH = 360;

function paint(scene: Scene) {
  const [width, height] = [WIDTH * PIXELS_PER_UNIT, HEIGHT * PIXELS_PER_UNIT];
  const context = createCanvas(width, height).getContext('2d') as unknown as CanvasRenderingContext2D;
  context.scale(PIXELS_PER_UNIT, PIXELS_PER_UNIT);
  scene(createBrush(context));
  return sharp(context.getImageData(0, 0, width, height).data, { raw: { width, height, channels: 4 } }).removeAlpha();
}

const root = join(import.meta.dirname, '../..');
const images = join(root, 'images');
const fontFile = join(root, 'fonts/tintenkate.regular.ttf');
const chosen = process.argv.slice(2);
if (!GlobalFonts.registerFromPath(fontFile, HOUSE_FONT)) throw new Error(`Cannot read the font ${fontFile}`);
Object.assign(globalThis, { Path2D });

await mkdir(join(images, 'small'), { recursive: true });
for (const [name, scene] of Object.entries(PICTURES)) {
  if (chosen.length > 0 && !chosen.includes(name)) continue;
  const file = join(images, `${name}.png`);
  const { size } = await paint(scene).png({ palette: true, dither: 0, compressionLevel: 9 }).toFile(file);
  await sharp(file)
    .resize(SMALL_WIDTH)
    .webp({ quality: 85 })
    .toFile(join(images, 'small', `${name}.webp`));
  console.log(`${name}.png ${Math.round(size / 1024)} KB`);
}
