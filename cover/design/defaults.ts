import type { CoverAlign, CoverLayer, CoverLayerName, CoverProject, CoverZone } from '../published';

/** A cover that nobody has touched. The order of its fields is that of a stored record and of the checks of a file. */
export const defaults: Readonly<CoverProject> = {
  title: '',
  subtitle: '',
  author: '',
  genre: 'Roman',
  volume: '',
  series: '',
  blurb: '',
  isbn: '',
  price: '',
  imprint: '',
  font: 'Georgia, serif',
  titleColor: '#f2d493',
  accentColor: '#c7a45a',
  bgColor: '#243142',
  backColor: '#263746',
  titleSize: 46,
  titlePosition: 'top',
  textAlign: 'center',
  showOrnament: false,
  image: '',
  imageOpacity: 100,
  imagePosition: 'center',
  templateId: 'fantasy-gold',
  formatPreset: 'a5',
  trimWidth: 148,
  trimHeight: 210,
  pageCount: 300,
  paperThickness: 0.1,
  manualSpine: false,
  spineWidth: 15,
  bleed: 3,
  dpi: 300,
  backTagline: 'GESCHICHTEN, DIE BLEIBEN',
  elements: {},
  ornaments: [],
  defaultCoverDismissed: false,
  imageZoom: 100,
  imageOffsetX: 0,
  imageOffsetY: 0,
  imageFit: 'fill',
  imageCrop: 1,
  guides: false,
};

function layer(
  label: string,
  zone: CoverZone,
  x: number,
  y: number,
  size: number,
  color: string,
  align: CoverAlign,
  width: number,
  more: Partial<CoverLayer> = {},
): CoverLayer {
  return { label, zone, x, y, size, color, align, font: defaults.font, visible: true, width, ...more };
}

/** The twelve text layers, in the order in which they are drawn. */
export const ELEMENT_DEFAULTS: Readonly<Record<CoverLayerName, Readonly<CoverLayer>>> = {
  backTagline: layer('Rückseite · Überschrift', 'back', 50, 10, 12, '#f2d493', 'center', 78),
  blurb: layer('Rückseite · Klappentext', 'back', 50, 36, 12, '#f7efe3', 'left', 80),
  imprint: layer('Rückseite · Verlag', 'back', 17, 92, 9, '#f7efe3', 'left', 28),
  price: layer('Rückseite · Preis', 'back', 17, 96, 8, '#dfd3c5', 'left', 28),
  isbn: layer('Rückseite · ISBN', 'back', 78, 91, 8, '#26211d', 'center', 26, { font: 'Arial, sans-serif' }),
  spineTitle: layer('Buchrücken · Titel', 'spine', 50, 50, 14, '#f2d493', 'center', 86, { rotate: 90 }),
  spineAuthor: layer('Buchrücken · Autor:in', 'spine', 50, 88, 8, '#f2d493', 'center', 72, { rotate: 90 }),
  author: layer('Vorderseite · Autor:in', 'front', 50, 12, 12, '#ffffff', 'center', 78),
  title: layer('Vorderseite · Buchtitel', 'front', 50, 37, 46, '#f2d493', 'center', 82),
  subtitle: layer('Vorderseite · Untertitel', 'front', 50, 60, 12, '#ffffff', 'center', 78),
  series: layer('Vorderseite · Reihe / Band', 'front', 18, 92, 9, '#f0e7d9', 'left', 34),
  genre: layer('Vorderseite · Genre', 'front', 84, 92, 9, '#f0e7d9', 'right', 25),
};

/** Where "Titelposition" puts the title's middle on the front, in percent. */
export const titleHeights = { top: ELEMENT_DEFAULTS.title.y, center: 50, bottom: 76 };

export const layerNames = Object.keys(ELEMENT_DEFAULTS) as CoverLayerName[];

/** A picture that lies in the record itself, and not among the program's files. */
export const isEmbedded = (image: unknown): image is string => typeof image === 'string' && /^data:image\//i.test(image);

/** The small copy that ships with each of the program's own. */
export const smallPicture = (image: string) => image.replace(/^images\/(.+)\.png$/, 'images/small/$1.webp');

/** A picture in base64, to its last sign, or one of the program's own. Nothing else may become an address. */
export function isPicture(image: string): boolean {
  const head = /^data:image\/[a-z0-9.+-]+;base64,/i.exec(image);
  return head ? !/[^A-Za-z0-9+/=]/.test(image.slice(head[0].length)) : /^images\/[\w.-]+\.(png|jpe?g|webp)$/i.test(image);
}
