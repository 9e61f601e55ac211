import { busy } from '../../lib/ui/busy';
import { nameDraft } from '../../lib/ui/drafts';
import { nativeAlert } from '../../lib/ui/native-box';
import { tabs } from '../../lib/ui/tabs';
import { emptyFields, enterPresses, keepDraftWithWork, part, pressable, typed } from '../controls';
import type { NewResearchItem } from '../published';
import { mayChangePlans, shownWork } from '../shown-work';
import { defaultTitles, newFile, newLink } from './items';
import { addResearchItems } from './research-list';

interface AddForm {
  button: string;
  /** The first one must be filled. */
  fields: string[];
  missing: string;
  item: (...texts: string[]) => NewResearchItem;
}

const forms: AddForm[] = [
  {
    button: 'rechercheAddNoteBtn',
    fields: ['rechercheNoteInput', 'recNoteTitle'],
    missing: 'Bitte gib einen Notiztext ein.',
    item(text, title) {
      const type = typed('recNoteCategory') as keyof typeof defaultTitles;
      return { type, title: title || defaultTitles[type], text };
    },
  },
  { button: 'recAddLinkBtn', fields: ['recLinkUrl', 'recLinkTitle'], missing: 'Bitte gib eine Web-Adresse ein.', item: newLink },
  {
    button: 'recAddSourceBtn',
    fields: ['recSourceTitle', 'recSourceAuthor', 'recSourceYear', 'recSourceNotes'],
    missing: 'Bitte gib den Titel der Quelle ein.',
    item: (title, author, year, text) => ({ type: 'source', title, author, year, text }),
  },
];

type ShowAdded = (items: readonly NewResearchItem[]) => void;

async function add({ button, fields, missing, item }: AddForm, showAdded: ShowAdded) {
  const texts = fields.map(typed);
  if (!texts[0]) return nativeAlert(missing);
  if (!mayChangePlans()) return;
  const workId = shownWork();
  const items = [item(...texts)];
  const isStored = await busy(part<HTMLButtonElement>(button), null, () => addResearchItems(items, workId));
  if (!isStored || shownWork() !== workId) return;
  // What the author has typed meanwhile stays.
  emptyFields(...fields.filter((id, index) => typed(id) === texts[index]));
  showAdded(items);
}

function installFiles(drawer: HTMLElement, showAdded: ShowAdded) {
  const addFiles = async (files: FileList | null | undefined) => {
    if (!files?.length || !mayChangePlans()) return;
    const items = [...files].map(newFile);
    const workId = shownWork();
    if ((await addResearchItems(items, workId)) && shownWork() === workId) showAdded(items);
  };
  const zone = part('rechercheDropzone');
  const picker = part<HTMLInputElement>('rechercheFileInput');
  pressable(zone, () => picker.click());
  picker.addEventListener('change', () => {
    void addFiles(picker.files);
    picker.value = '';
  });
  // The whole drawer takes files: the window leaves it every drop, and the browser would open a file that nobody takes.
  const takesFiles = (event: DragEvent) => {
    const hasFiles = !!event.dataTransfer?.types.includes('Files');
    if (hasFiles) event.preventDefault();
    return hasFiles;
  };
  drawer.addEventListener('dragover', event => zone.classList.toggle('drag-over', takesFiles(event)));
  drawer.addEventListener('drop', event => takesFiles(event) && void addFiles(event.dataTransfer?.files));
  for (const type of ['dragleave', 'dragend', 'drop']) drawer.addEventListener(type, () => zone.classList.remove('drag-over'));
}

/** The four ways to add something at the drawer's foot. `showAdded` is told what has been stored. */
export function installAddForms(drawer: HTMLElement, showAdded: ShowAdded) {
  const foot = drawer.querySelector('footer')!;
  tabs(foot.querySelector<HTMLElement>('.tk-tabs')!, {
    attribute: 'data-addtab',
    panel: name => foot.querySelector(`[data-addpanel="${name}"]`),
  });
  for (const form of forms) {
    part(form.button).addEventListener('click', () => void add(form, showAdded));
    enterPresses(form.button, part(form.button).parentElement!);
  }
  keepDraftWithWork(foot);
  nameDraft(foot, 'Angefangene Notiz in der Recherche');
  installFiles(drawer, showAdded);
}
