import path from 'node:path';
import type { DialogOptions } from '../../published';
import { run } from '../run';
import type { NativeDialogs } from './native-dialogs';

/** The scripts are fixed; every text reaches them as an argument. A cancelled dialog ends the script with an error. */
const scripts = {
  save: `on run {heading, folder, fileName}
  if folder is "" then return POSIX path of (choose file name with prompt heading default name fileName)
  return POSIX path of (choose file name with prompt heading default name fileName default location (POSIX file folder))
end run`,
  open: `on run argv
  if (count of argv) is 1 then return POSIX path of (choose file with prompt (item 1 of argv))
  return POSIX path of (choose file with prompt (item 1 of argv) of type (items 2 thru -1 of argv))
end run`,
  warn: `on run {heading, message, safeLabel, riskyLabel}
  return button returned of (display alert heading message message as warning buttons {riskyLabel, safeLabel} default button safeLabel cancel button safeLabel)
end run`,
  offer: `on run {heading, message, safeLabel, riskyLabel}
  return button returned of (display alert heading message message buttons {riskyLabel, safeLabel} default button safeLabel cancel button safeLabel)
end run`,
  tell: `on run {heading, message, safeLabel}
  display alert heading message message as warning buttons {safeLabel} default button safeLabel
end run`,
};

async function script(name: keyof typeof scripts, args: string[]): Promise<string | null> {
  const { code, output } = await run('osascript', ['-e', scripts[name], '--', ...args]);
  return code === 0 ? output.replace(/\n$/, '') || null : null;
}

export const macos: NativeDialogs = {
  save({ title = 'Speichern', defaultPath = '' }: DialogOptions) {
    const folder = path.isAbsolute(defaultPath) ? path.dirname(defaultPath) : '';
    return script('save', [title, folder, path.basename(defaultPath) || 'Ohne Titel']);
  },
  open({ title = 'Öffnen', filters }: DialogOptions) {
    const extensions = (filters ?? []).flatMap(filter => filter.extensions);
    return script('open', [title, ...(extensions.includes('*') ? [] : extensions)]);
  },
  async warn({ message, detail, safe, risky, isOffer }) {
    return (await script(isOffer ? 'offer' : 'warn', [message, detail, safe, risky])) === risky;
  },
  tell: ({ message, detail, safe }) => script('tell', [message, detail, safe]),
};
