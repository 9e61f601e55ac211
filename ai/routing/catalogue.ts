/** The local models that may be asked, and which of a server's models really lie on this machine. */
import { DEFAULT_LOCAL_OLLAMA_MODEL, OLLAMA_FALLBACK_MODEL } from '../../lib/ollama';

export interface CatalogueModel {
  /** Its name on the server. */
  name: string;
  label: string;
  size: string;
  desc: string;
  kind?: 'Lokaler Standard' | 'Standard Fallback';
}

export const OLLAMA_CATALOG: readonly CatalogueModel[] = [
  {
    name: DEFAULT_LOCAL_OLLAMA_MODEL,
    label: 'Qwen 3.5 9B (Deutsch · Standard)',
    size: 'ca. 7 GB',
    desc: 'Lokales Standardmodell für deutsche Romane, Dialoge und Lektorat. Vor der ersten Verwendung mit Ollama installieren.',
    kind: 'Lokaler Standard',
  },
  {
    name: OLLAMA_FALLBACK_MODEL,
    label: 'Mistral 7B (Allrounder)',
    size: 'ca. 4.1 GB',
    desc: 'Schneller Allrounder für kreatives Schreiben, Dialoge und den lokalen Fallback.',
    kind: 'Standard Fallback',
  },
  {
    name: 'qwen3:8b',
    label: 'Qwen 3 8B (Deutsch & Logik)',
    size: 'ca. 5 GB',
    desc: 'Stark bei Anweisungen, Analyse, Überarbeitung und mehrsprachigen Texten.',
  },
  {
    name: 'llama3.1:8b',
    label: 'Llama 3.1 8B (Allrounder)',
    size: 'ca. 4.9 GB',
    desc: 'Solides Universalmodell für Plot, Figuren, Zusammenfassungen und Schreibaufgaben.',
  },
  {
    name: 'deepseek-r1:8b',
    label: 'DeepSeek-R1 8B (Tiefes Reasoning)',
    size: 'ca. 5.2 GB',
    desc: 'Starkes Reasoning-Modell für Logik, Plot-Konsistenz und komplexe Analysen.',
  },
  {
    name: 'gemma4:e4b',
    label: 'Gemma 4 E4B (Neueste Generation)',
    size: 'ca. 9.6 GB',
    desc: 'Googles neuestes offenes Modell – stark in Stil, Reasoning und großem Kontext.',
  },
];

/** The name under which the server knows a model: "Mistral" and "ollama:mistral" are both "mistral:latest". */
export function normalizedOllamaModelName(name: string): string {
  const plain = name
    .trim()
    .replace(/^ollama:/i, '')
    .toLowerCase();
  return plain.includes(':') ? plain : `${plain}:latest`;
}

const LOCAL_OLLAMA_NAMES = new Set(OLLAMA_CATALOG.map(({ name }) => normalizedOllamaModelName(name)));

export const isCatalogLocalModel = (name: string) => LOCAL_OLLAMA_NAMES.has(normalizedOllamaModelName(name));

/** Whether a stored choice names a local model that is no longer offered. */
export const isRemovedOllamaChoice = (value: unknown) =>
  typeof value === 'string' && /^ollama:/i.test(value) && !isCatalogLocalModel(value);

/** An entry of the server's `/api/tags`. */
export interface InstalledModel {
  name: string;
  /** Bytes. */
  size?: number;
}

type Fields = Record<string, unknown>;

const remoteMarks = ['remote_host', 'remote_model', 'remoteHost', 'remoteModel', 'cloud'];
const cloudName = /^cloud\/|[:-]cloud($|[-:])|^kimi-k[23]($|[.:])/i;

/** Whether an entry of the server's list runs on this machine. The server also lists models that it only passes texts on to. */
export function isLocalInstalledModel(entry: unknown): entry is InstalledModel {
  const fields = (entry ?? {}) as Fields;
  const details = (fields.details ?? {}) as Fields;
  if (typeof fields.name !== 'string' || cloudName.test(fields.name)) return false;
  if (remoteMarks.some(mark => fields[mark]) || details.remote_host || details.remote_model) return false;
  return Number(fields.size) > 0 && (isCatalogLocalModel(fields.name) || String(details.format).toLowerCase() === 'gguf');
}

/** Whether the model is among the installed ones, however its name is written. */
export function isOllamaModelInstalled(name: string, installed: readonly InstalledModel[]): boolean {
  return installed.some(model => normalizedOllamaModelName(model.name) === normalizedOllamaModelName(name));
}
