import { statSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { DialogOptions } from '../../published';
import { type Result, run, runDialog } from '../run';
import type { NativeDialogs } from './native-dialogs';

type Tool = NativeDialogs & { exists(): Promise<boolean> };

const german = { LANGUAGE: 'de' };

function isInstalled(program: string) {
  return run(program, ['--version']).then(
    ({ code }) => code === 0,
    () => false,
  );
}

export const zenity: Tool = {
  exists: () => isInstalled('zenity'),

  save: (options, parent) => zenityFile(options, parent, ['--save', '--confirm-overwrite']),
  open: (options, parent) => zenityFile(options, parent, []),

  async warn({ title, message, detail, safe, risky }, parent) {
    const text = `--text=${message}\n\n${detail}`;
    // The risky choice is the one that counts as "yes", so that every other way out of the box is the safe one.
    const args = [
      '--question',
      `--title=${title}`,
      text,
      '--no-markup',
      '--width=520',
      `--ok-label=${risky}`,
      `--cancel-label=${safe}`,
      '--default-cancel',
    ];
    return (await zenityRun(args, parent)).code === 0;
  },

  tell: ({ title, message, detail, safe }, parent) =>
    zenityRun(
      ['--warning', `--title=${title}`, `--text=${message}\n\n${detail}`, '--no-markup', '--width=520', `--ok-label=${safe}`],
      parent,
    ),
};

async function zenityFile({ title, defaultPath, filters }: DialogOptions, parent: string | null, more: string[]) {
  const args = ['--file-selection', ...more, `--filename=${startPath(defaultPath)}`];
  if (title) args.push(`--title=${title}`);
  for (const { name, extensions } of filters ?? []) args.push(`--file-filter=${name.replaceAll('|', ' ')} | ${patterns(extensions)}`);
  const { code, output } = await zenityRun(args, parent);
  return code === 0 ? output.replace(/\n$/, '') || null : null;
}

/** 0 is "yes", 1 "no" or dismissed; anything else means that this zenity cannot belong to another window. */
async function zenityRun(args: string[], parent: string | null): Promise<Result> {
  const attached = parent ? await runDialog('zenity', [...args, '--modal', `--attach=${parent}`], german) : null;
  return attached && (attached.code === 0 || attached.code === 1) ? attached : runDialog('zenity', args, german);
}

/** Its texts may otherwise become markup. */
const kdialogText = ({ message, detail }: { message: string; detail: string }) => `${message}\n\n${detail}`.replaceAll('<', '‹');

export const kdialog: Tool = {
  exists: () => isInstalled('kdialog'),

  save: (options, parent) => kdialogFile('--getsavefilename', options, parent),
  open: (options, parent) => kdialogFile('--getopenfilename', options, parent),

  async warn({ title, message, detail, safe, risky, isOffer }, parent) {
    const text = kdialogText({ message, detail });
    const labels = ['--yes-label', safe, '--no-label', risky, '--cancel-label', 'Abbrechen'];
    // "Yes" has the focus and a dismissed box counts as "cancel": only "no" is the express choice.
    const kind = isOffer ? '--yesnocancel' : '--warningyesnocancel';
    return (await runDialog('kdialog', [...attach(parent), '--title', title, ...labels, kind, text], german)).code === 1;
  },

  tell: (box, parent) =>
    runDialog('kdialog', [...attach(parent), '--title', box.title, '--ok-label', box.safe, '--sorry', kdialogText(box)], german),
};

async function kdialogFile(kind: string, { title, defaultPath, filters }: DialogOptions, parent: string | null) {
  const shown = (filters ?? []).map(({ name, extensions }) => `${name.replace(/[()|\n]/g, ' ')} (${patterns(extensions)})`).join('\n');
  const { code, output } = await runDialog(
    'kdialog',
    [...attach(parent), ...(title ? ['--title', title] : []), kind, startPath(defaultPath), shown],
    german,
  );
  return code === 0 ? output.replace(/\n$/, '') || null : null;
}

function attach(parent: string | null) {
  return parent ? ['--attach', parent] : [];
}

function patterns(extensions: string[]) {
  const wanted = extensions.filter(extension => extension !== '*');
  if (!wanted.length || wanted.length < extensions.length) return '*';
  return wanted
    .flatMap(extension => [...new Set([extension, extension.toLowerCase(), extension.toUpperCase()])].map(e => `*.${e}`))
    .join(' ');
}

/** A bare file name starts in the author's documents. */
function startPath(defaultPath = '') {
  const folder = ['Dokumente', 'Documents']
    .map(name => path.join(os.homedir(), name))
    .find(name => statSync(name, { throwIfNoEntry: false })?.isDirectory());
  return defaultPath ? path.resolve(folder ?? os.homedir(), defaultPath) : `${folder ?? os.homedir()}/`;
}
