import { el, fill, setText } from '../../lib/ui/dom';
import { live } from '../active-cover';
import { control } from '../controls';
import { defaults } from '../design/defaults';
import { inputChanged } from '../design/fields';
import type { Cover } from '../design/record';
import { inOneLine } from '../design/texts';
import { calculatedSpine, formatSummary, offsetsToEdge } from '../drawing/geometry';
import { pictureSize } from '../drawing/preview';

/** The control of each field that the form edits. */
const ids = {
  title: 'coverTitle',
  subtitle: 'coverSubtitle',
  author: 'coverAuthor',
  genre: 'coverGenre',
  volume: 'coverVolume',
  series: 'coverSeries',
  blurb: 'coverBlurb',
  isbn: 'coverIsbn',
  price: 'coverPrice',
  imprint: 'coverImprint',
  font: 'coverFont',
  titleColor: 'coverTitleColor',
  accentColor: 'coverAccentColor',
  bgColor: 'coverBgColor',
  backColor: 'coverBackColor',
  titleSize: 'coverTitleSize',
  titlePosition: 'coverTitlePosition',
  textAlign: 'coverTextAlign',
  imageOpacity: 'coverImageOpacity',
  imagePosition: 'coverImagePosition',
  imageZoom: 'coverImageZoom',
  imageOffsetX: 'coverImageX',
  imageOffsetY: 'coverImageY',
  formatPreset: 'coverFormatPreset',
  trimWidth: 'coverTrimWidth',
  trimHeight: 'coverTrimHeight',
  pageCount: 'coverPageCount',
  paperThickness: 'coverPaperThickness',
  manualSpine: 'coverManualSpine',
  spineWidth: 'coverSpineWidth',
  bleed: 'coverBleed',
  dpi: 'coverDpi',
} satisfies Partial<Record<keyof Cover, string>>;

type Field = keyof typeof ids;
const fields = Object.keys(ids) as Field[];

/** In the kind that the field has: the select of a number gives a number, an emptied number field 0. */
function readField(field: Field): string | number | boolean {
  const input = control(ids[field]);
  const kind = typeof defaults[field];
  return kind === 'boolean' ? input.checked : kind === 'number' ? Number(input.value) || 0 : input.value;
}

export function installForm() {
  for (const field of fields) {
    const take = () =>
      live.change(cover => {
        inputChanged(cover, field, readField(field));
        const picture = field === 'imagePosition' && pictureSize();
        if (picture) Object.assign(cover, offsetsToEdge(cover, picture));
      });
    const input = control<HTMLElement>(ids[field]);
    input.addEventListener(input.matches('select,[type=checkbox]') ? 'change' : 'input', take);
  }
}

/** A control that already says the same is left alone: the author may be typing "148." into it. */
function showField(field: Field, value: string | number | boolean) {
  const input = control<HTMLInputElement | HTMLSelectElement>(ids[field]);
  if (input instanceof HTMLSelectElement) {
    input.selectedIndex = [...input.options].findIndex(
      option => (typeof value === 'number' ? Number(option.value) : option.value) === value,
    );
    return;
  }
  // A field of one line would join the words on both sides of a break.
  const shown = input.type === 'text' ? inOneLine(String(value)) : value;
  if (typeof shown === 'boolean') input.checked = shown;
  else if (readField(field) !== shown) input.value = String(shown);
  if (input.type !== 'range') return;
  input.style.setProperty('--tk-value', `${(100 * (input.valueAsNumber - Number(input.min))) / (Number(input.max) - Number(input.min))}%`);
  setText(`${input.id}Value`, `${value} ${field === 'titleSize' ? 'px' : '%'}`);
}

/** Shows the offsets in their sliders, which is all of the form that changes while the picture is dragged. */
export function updateProImageControls(cover: Cover) {
  for (const field of ['imageOffsetX', 'imageOffsetY'] as const) showField(field, cover[field]);
}

export function syncInputs(cover: Cover) {
  const { title } = cover.elements;
  // The title as it is drawn, where the program has fitted it to its place and its ground.
  const shown = { ...cover, ...(!title._customSize && { titleSize: title.size }), ...(title._usual && { titleColor: title.color }) };
  for (const field of fields) showField(field, shown[field]);
  const spine = control(ids.spineWidth);
  spine.disabled = !cover.manualSpine;
  if (spine.disabled) spine.value = calculatedSpine(cover).toFixed(2);
  const { label, lines } = formatSummary(cover);
  fill(control('coverFormatSummary'), el('b', {}, label), ...lines.map(line => el('div', {}, line)));
}
