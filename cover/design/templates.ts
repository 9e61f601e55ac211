import { ruler } from '../drawing/lettering';
import type { CoverAlign, CoverLayer, CoverProject } from '../published';
import { contrast, readableOn } from './contrast';
import { ELEMENT_DEFAULTS, layerNames, smallPicture } from './defaults';
import { keepReadable, takeUsualLook } from './readable';
import { activateStandardCover, type Cover, DEFAULT_COVER_IMAGE, STANDARD_ID, setAllTextLayersVisible, titleLayers } from './record';

/** A ready design: colours and a font, perhaps with a picture of the whole wrap. */
export interface CoverTemplate {
  id: string;
  genre: string;
  /** The genre, " · " and a short name. */
  name: string;
  desc: string;
  /** Grounds of the front and the back. */
  bg: string;
  back: string;
  accent: string;
  title: string;
  /** The ground of the front above and below its middle, where it is another. */
  foot?: string;
  font: string;
  pos: CoverProject['titlePosition'];
  align: CoverAlign;
  image?: string;
  imageTemplate?: true;
  imageCrop?: number;
}

/** Has its lettering in the picture, and therefore no colours. */
export const STANDARD_TEMPLATE = {
  id: STANDARD_ID,
  genre: 'Tintenkate',
  name: 'Tintenkate · Standardcover',
  desc: 'Kompletter Umschlag mit Text im Bild – ohne zusätzliche Textebenen',
  image: DEFAULT_COVER_IMAGE,
  standard: true,
} as const;

export type AnyTemplate = CoverTemplate | typeof STANDARD_TEMPLATE;

const georgia = 'Georgia, serif';
const arial = 'Arial, sans-serif';
const trebuchet = 'Trebuchet MS, sans-serif';
const times = "'Times New Roman', serif";

/** `colours` are those of front, back, accent and title, and perhaps of the front above and below its middle. */
function plain(
  id: string,
  name: string,
  desc: string,
  colours: string,
  font: string,
  pos: CoverTemplate['pos'],
  align: CoverAlign,
): CoverTemplate {
  const [bg, back, accent, title, foot] = colours.split(' ') as [string, string, string, string, string?];
  return { id, genre: name.split(' · ')[0]!, name, desc, bg, back, accent, title, foot, font, pos, align };
}

function painted(
  id: string,
  name: string,
  file: string,
  colours: string,
  font: string,
  align: CoverAlign,
  imageCrop?: number,
): CoverTemplate {
  const look = plain(id, name, 'Bildvorlage · kompletter Umschlag', colours, font, 'top', align);
  return { ...look, image: `images/${file}.png`, imageTemplate: true, imageCrop };
}

/** In the order of the gallery. */
export const templates: readonly CoverTemplate[] = [
  painted('roman-image', 'Roman · Landschaft', 'roman', '#564936 #514536 #d9ad63 #f7e1b0', georgia, 'center'),
  painted('thriller-image', 'Thriller · Nebelsee', 'thriller', '#101820 #111a22 #aebbc5 #f2f4f6', georgia, 'center'),
  painted('fantasy-image', 'Fantasy · Königreich', 'fantasy', '#243142 #263746 #d6b268 #f4d88d', georgia, 'center'),
  painted('romance-image', 'Romance · Sonnenuntergang', 'romance', '#8a5f5a #75504f #f0c6af #fff1dd', georgia, 'center'),
  painted('kids-image', 'Kinderbuch · Märchenwelt', 'kinderbuch', '#3f7286 #48775a #ffd56d #fff3c4', trebuchet, 'center'),
  painted('nonfiction-image', 'Sachbuch · Wissen & Weite', 'sachbuch', '#596455 #5b5142 #d7b16d #fff0d2', georgia, 'center'),
  painted('roman-image-1', 'Roman · Vorlage 2', 'roman1', '#6c5139 #5f4937 #d9af68 #fff1cf', georgia, 'center', 1.065),
  painted('roman-image-2', 'Roman · Vorlage 3', 'roman2', '#3d4939 #344034 #d5b26d #f8edcf', georgia, 'center', 1.065),
  painted('thriller-image-1', 'Thriller · Großstadt', 'thriller1', '#111820 #0d141b #d39a58 #f4f1e9', arial, 'left', 1.065),
  painted('thriller-image-2', 'Thriller · Nachtstadt', 'thriller2', '#131a22 #10161d #b94a43 #f7f4ee', arial, 'left', 1.065),
  painted('fantasy-image-1', 'Fantasy · Sternenwelt', 'fantasy1', '#101a2b #0d1625 #8eb5db #f4e3b2', georgia, 'center', 1.065),
  painted('fantasy-image-2', 'Fantasy · Andere Welten', 'fantasy2', '#182035 #12192b #d3a66b #f8e7c0', georgia, 'center', 1.065),
  painted('romance-image-1', 'Romance · Rooftop', 'romance1', '#4a2d31 #3e272b #d6a06f #fff0df', georgia, 'center', 1.065),
  painted('romance-image-2', 'Romance · Sonnenküste', 'romance2', '#6f313a #5a2830 #e4aa73 #fff1df', georgia, 'center', 1.065),
  painted('kids-image-1', 'Kinderbuch · Waldabenteuer', 'kinderbuch1', '#2d6ca1 #355e76 #ffd76b #fff8d8', trebuchet, 'center', 1.065),
  painted('kids-image-2', 'Kinderbuch · Geschichtenwald', 'kinderbuch2', '#315f86 #3f6d58 #ffd36a #fff8da', trebuchet, 'center', 1.065),
  painted('nonfiction-image-1', 'Sachbuch · Wissen', 'sachbuch1', '#dce3e8 #23374a #4f7089 #233744 #1d2f40', arial, 'left', 1.065),
  painted('nonfiction-image-2', 'Sachbuch · Neutral', 'sachbuch2', '#eef1f3 #3a5568 #61798b #293945 #3a5568', arial, 'left', 1.065),
  plain('roman-classic', 'Roman · Klassisch', 'Literarisch & ruhig', '#4b4740 #514a42 #d8c49a #f6ead3', georgia, 'center', 'center'),
  plain('thriller-dark', 'Thriller · Nacht', 'Dunkel & spannungsvoll', '#151a1d #1c2023 #b64036 #f1eee6', arial, 'top', 'left'),
  plain('fantasy-gold', 'Fantasy · Gold', 'Episch & atmosphärisch', '#243142 #263746 #c7a45a #f2d493', georgia, 'top', 'center'),
  plain('romance-soft', 'Romance · Zart', 'Warm & emotional', '#876363 #77595d #f1d8c8 #fff2e9', georgia, 'bottom', 'center'),
  plain('kids-bright', 'Kinderbuch · Bunt', 'Fröhlich & freundlich', '#3c7781 #4c7a4f #ffd76a #fff9df', trebuchet, 'center', 'center'),
  plain('nonfiction-clean', 'Sachbuch · Klar', 'Modern & seriös', '#e7e1d5 #d7d0c3 #6f7b5d #2f3a34', arial, 'top', 'left'),
  plain('roman-vintage', 'Roman · Vintage', 'Warm & nostalgisch', '#6a5541 #5d4b3c #d6b778 #f7ecd2', times, 'top', 'center'),
  plain('thriller-red', 'Thriller · Signal', 'Kontrastreich & direkt', '#272220 #342a27 #d16c4f #f8e8dd', arial, 'center', 'left'),
  plain('fantasy-forest', 'Fantasy · Wald', 'Mystisch & naturverbunden', '#263d33 #31473d #c8b16f #ede4bc', georgia, 'bottom', 'center'),
  plain('romance-modern', 'Romance · Modern', 'Leicht & elegant', '#cda9a0 #c09b94 #fff4df #4d3337', georgia, 'top', 'center'),
  plain('kids-night', 'Kinderbuch · Traum', 'Sanft & märchenhaft', '#5368a4 #5a6fa6 #ffd66b #fff6cf', trebuchet, 'top', 'center'),
  plain('nonfiction-bold', 'Sachbuch · Fokus', 'Markant & strukturiert', '#31444d #3d5057 #d8a95f #ffffff', arial, 'center', 'left'),
];

/** What the gallery shows under a filter: "all", "standard" or a genre. */
export function templatesOf(filter: string): AnyTemplate[] {
  if (filter === 'standard') return [STANDARD_TEMPLATE];
  return filter === 'all' ? [STANDARD_TEMPLATE, ...templates] : templates.filter(({ genre }) => genre === filter);
}

/** The gallery's copy of a picture that ships with the program; any other picture stands for itself. */
export function smallCopyOf(image: string): string {
  const ships = templatesOf('all').some(template => template.image === image);
  return ships ? smallPicture(image) : image;
}

/** The colour that a template has behind a layer. */
export function groundOf({ bg, back, foot }: CoverTemplate, { zone, y }: CoverLayer): string {
  if (zone === 'back') return back;
  return zone === 'front' && (y < 17 || y > 55) && foot ? foot : bg;
}

/**
 * Gives the cover the template's look and shows all its layers. Texts, format, places and sizes stay, and so do colours and shadows that
 * the author has set, but for the titles' colour and for what can't be read on the new ground.
 */
export function applyTemplate(cover: Cover, template: AnyTemplate) {
  if ('standard' in template) return activateStandardCover(cover);
  Object.assign(cover, {
    templateId: template.id,
    genre: template.genre,
    bgColor: template.bg,
    backColor: template.back,
    accentColor: template.accent,
    titleColor: template.title,
    font: template.font,
    titlePosition: template.pos,
    textAlign: template.align,
    image: template.image ?? '',
    imageOpacity: 100,
    imagePosition: 'center',
    imageCrop: template.imageCrop ?? (template.imageTemplate ? 1.025 : 1),
    imageZoom: 100,
    imageOffsetX: 0,
    imageOffsetY: 0,
    imageFit: 'fill',
    defaultCoverDismissed: true,
  } satisfies Partial<Cover>);
  for (const name of layerNames) {
    const layer = cover.elements[name];
    takeUsualLook(layer);
    const isTitle = titleLayers.some(title => title === name);
    const own = !isTitle && layer._customColor ? [layer.color] : [];
    const usual = isTitle ? template.title : ELEMENT_DEFAULTS[name].color;
    const color = readableOn(groundOf(template, layer), ...own, usual, template.title);
    if (!own.includes(color)) delete layer._customColor;
    const isLight = contrast(color, '#000000') > contrast(color, '#ffffff');
    // A dark shadow behind type that has become dark helps nobody.
    if (color !== layer.color && !isLight) delete layer._customReadable;
    // It lifts light type from whatever is painted there. That of a title is the author's in any case.
    if (!layer._customReadable) layer.readable = isLight && (isTitle ? !!layer.readable : !!template.image);
    Object.assign(layer, { font: template.font, color });
  }
  setAllTextLayersVisible(cover, true);
  if (template.image) keepReadable(ruler(), cover, true);
}
