const isMac = () => navigator.platform.startsWith('Mac');

/** Whether a key asks for something instead of writing or moving. AltGr writes, though it also reports Ctrl and Alt; on a Mac Alt does. */
export function isShortcut(event: KeyboardEvent): boolean {
  return (event.ctrlKey || event.metaKey || (event.altKey && !isMac())) && !event.getModifierState('AltGraph');
}

/** Whether a key writes a letter, a sign or a blank. */
export const writesText = (event: KeyboardEvent) => /^.$/su.test(event.key) && !isShortcut(event);
