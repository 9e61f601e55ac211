import type { FontFileEntry, TintenkateFonts } from '../../host/published';
import { RequestGuard } from '../../lib/async/request-guard';
import { counted } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId, el } from '../../lib/ui/dom';
import { fontMeta } from './names';

const onlyOnDesktop = 'Eigene Schriften gibt es nur in der Desktop-App. Hier gelten die Schriften der Liste.';

const registered = new Set<string>();
const requests = new RequestGuard();
const group = el('optgroup', { label: 'Eigene Schriftarten (.ttf)', 'data-tintenkate-font-group': '1' });
let families = new Map<string, FontFileEntry[]>();
let status = 'Initialisierung';
let lastError = '';

const iconButton = (sign: string, name: string, mark: string, onclick: () => void) =>
  el('button', { type: 'button', class: 'font-tool', title: name, 'aria-label': name, [mark]: '1', onclick }, sign);
const openButton = iconButton('📁', 'Ordner für eigene TTF-Schriftarten öffnen', 'data-tk-font-open', openFolder);
const refreshButton = iconButton('↻', 'Eigene .ttf-Schriften aktualisieren', 'data-tk-font-refresh', () => refresh(true));

const select = () => byId<HTMLSelectElement>('fontFamily');
const keyOf = (family: string) => family.toLocaleLowerCase('de');

/** Offers the fonts of the program's and the author's font folder in the font list. */
export function installFontLibrary() {
  select()?.after(openButton, refreshButton);
  status = 'Bedienelemente eingebaut';
  window.TintenkateSchriftenDiagnose = () => {
    const report = {
      scriptGeladen: true,
      schriftAuswahlGefunden: !!select(),
      ordnerKnopfSichtbar: openButton.isConnected,
      aktualisierenKnopfSichtbar: refreshButton.isConnected,
      desktopBruecke: !!window.tintenkateFonts,
      gefundeneFamilien: families.size,
      geladeneTTFDateien: registered.size,
      status,
      fehler: lastError || null,
    };
    console.table(report);
    return report;
  };
  void refresh(false);
}

function tell(message: string) {
  lastError = message;
  console.warn('[Tintenkate Schriften]', message);
  window.customAlert?.('Schriftbibliothek', message);
}

async function openFolder() {
  const fonts = window.tintenkateFonts;
  if (!fonts) return tell(onlyOnDesktop);
  try {
    await fonts.openFolder();
  } catch (error) {
    tell(`Schriftordner konnte nicht geöffnet werden: ${(error as Error).message}`);
  }
}

/** Lists the fonts anew and loads the new ones. A later call takes over from an earlier one. */
async function refresh(interactive: boolean) {
  const current = requests.begin();
  lastError = '';
  try {
    const fonts = window.tintenkateFonts;
    if (!fonts) throw new Error(onlyOnDesktop);
    await busy(interactive ? refreshButton : null, '…', async () => {
      const entries = await fonts.list();
      if (!current()) return;
      if (!Array.isArray(entries)) throw new Error('Die Schriftliste hat ein ungültiges Format.');
      listFamilies(entries);
      let unreadable = 0;
      for (const entry of [...families.values()].flat()) {
        if (!current()) return;
        try {
          await register(fonts, entry);
        } catch (error) {
          unreadable++;
          console.warn('[Tintenkate Schriften] Nicht ladbar:', entry.filename, error);
        }
      }
      status = [
        `${counted(families.size, 'eigene Schrift', 'eigene Schriften')} gefunden`,
        unreadable && `${counted(unreadable, 'Datei', 'Dateien')} nicht lesbar`,
      ]
        .filter(Boolean)
        .join(', ');
      refreshButton.title = status;
    });
  } catch (error) {
    status = 'Fehler beim Schriften-Laden';
    lastError = (error as Error).message;
    refreshButton.title = lastError;
    if (interactive) tell(lastError);
  }
}

/** Fills the author's part of the font list; what the page offers itself is not listed twice. */
function listFamilies(entries: readonly FontFileEntry[]) {
  const list = select();
  if (!list) return;
  const chosen = list.value;
  // The entry that only shows the font at the caret is not the page's own.
  const own = [...list.options].filter(option => option.parentElement !== group && !option.dataset.tkCurrentFont);
  const builtIn = new Set(own.map(option => keyOf(option.value)));
  const found = new Map<string, { family: string; files: FontFileEntry[] }>();
  for (const entry of entries) {
    if (!entry || !/\.ttf$/i.test(entry.filename) || !['projekt', 'eigene'].includes(entry.source)) continue;
    const { family } = fontMeta(entry.filename);
    const key = keyOf(family);
    if (builtIn.has(key)) continue;
    if (!found.has(key)) found.set(key, { family, files: [] });
    found.get(key)!.files.push(entry);
  }
  const sorted = [...found.values()].sort((one, other) => one.family.localeCompare(other.family, 'de'));
  families = new Map(sorted.map(({ family, files }) => [family, files]));
  group.replaceChildren(...sorted.map(({ family }) => el('option', { value: family }, family)));
  if (sorted.length) list.append(group);
  else group.remove();
  if ([...list.options].some(option => option.value === chosen)) list.value = chosen;
  else list.selectedIndex = 0;
}

/** Makes one font file usable on the page; a file that has been loaded once is never read again. */
async function register(fonts: TintenkateFonts, { source, filename }: FontFileEntry) {
  const key = `${source}/${filename}`;
  if (registered.has(key)) return;
  const { family, weight, style } = fontMeta(filename);
  const data = await fonts.read(source, filename);
  if (!data) throw new Error('Schriftdatei ist leer');
  const face = new FontFace(family, `url(data:font/ttf;base64,${data})`, { weight, style });
  document.fonts.add(await face.load());
  registered.add(key);
}
