import type { PageChannel } from './page-channel';

/** Runs in the main frame before the page's own scripts, as text: makes a browser page behave as a program's window. */
export function pageManners(channel: PageChannel, { watchAddress }: { watchAddress: string }) {
  // Makes the browser ask before it leaves the page; the host gives the answer.
  addEventListener('beforeunload', event => event.preventDefault());
  let isLoading = true;
  // It would stop the loading, and half a page would stay.
  addEventListener('keydown', event => event.key === 'Escape' && isLoading && event.preventDefault(), true);
  window.close = () => void channel.request('window.close');

  /** When the browser closes the window itself, it drops the next letters until the host has answered its question. */
  function closeByKey(event: KeyboardEvent) {
    const isHeld = navigator.platform.startsWith('Mac') ? event.metaKey : event.ctrlKey;
    if (!isHeld || event.altKey || event.shiftKey || event.key?.toLowerCase() !== 'w') return;
    event.preventDefault();
    if (!event.repeat) window.close();
  }
  addEventListener('keydown', closeByKey, true);

  addEventListener('load', () => {
    const frame = document.createElement('iframe');
    frame.src = watchAddress;
    frame.onload = () => (isLoading = false);
    frame.style.setProperty('display', 'none', 'important');
    document.documentElement.append(frame);
  });

  const isExternal = (address: URL) =>
    /^(mailto|tel):$/.test(address.protocol) || (/^https?:$/.test(address.protocol) && address.origin !== location.origin);
  const openExternal = (address: URL) =>
    void channel.request('window.openExternal', address.href).catch(error => console.warn('[Tintenkate]', error));

  // Without `popup` a window of the page would be a whole browser, with tabs and menu.
  const openWindow = window.open;
  const openChild = (url?: string | URL, name?: string, features?: string) =>
    openWindow.call(window, url, name, `width=1100,height=800,${features ?? ''},popup`);

  window.open = (url, name, features) => {
    const address = url && URL.canParse(url, location.href) ? new URL(url, location.href) : null;
    if (!address || !isExternal(address)) return openChild(url, name, features);
    openExternal(address);
    return null;
  };

  function followLink(event: MouseEvent) {
    const link = event.composedPath().find(target => target instanceof HTMLAnchorElement && target.href) as HTMLAnchorElement | undefined;
    if (event.defaultPrevented || event.button > 1 || !link || !URL.canParse(link.href) || link.hasAttribute('download')) return;
    const address = new URL(link.href);
    const isPlainClick = !(event.button || event.ctrlKey || event.metaKey || event.shiftKey || event.altKey);
    if (isExternal(address)) {
      event.preventDefault();
      if (link.target === '_blank' || !address.protocol.startsWith('http')) openExternal(address);
    } else if (link.target === '_blank' || !isPlainClick) {
      event.preventDefault();
      if (address.protocol === 'blob:') openChild(address, '_blank', 'noopener');
    }
  }
  addEventListener('click', followLink);
  addEventListener('auxclick', followLink);
}
