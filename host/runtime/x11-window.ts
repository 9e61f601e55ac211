import { run } from './run';

/**
 * The X11 id of our browser's window, so that native dialogs can belong to it; null where there is none or `xprop` is missing.
 * Of several windows the first one counts: that is the studio.
 */
export async function x11Window(className: string): Promise<string | null> {
  if (process.platform !== 'linux' || !process.env.DISPLAY) return null;
  try {
    const { output } = await run('xprop', ['-root', '_NET_CLIENT_LIST']);
    for (const [id] of output.matchAll(/0x[0-9a-f]+/g)) {
      const { output: properties } = await run('xprop', ['-id', id, 'WM_CLASS']);
      if (properties.includes(`"${className}"`)) return String(Number(id));
    }
  } catch {}
  return null;
}
