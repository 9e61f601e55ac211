import type { PageChannel } from './page-channel';

/** Runs in the main frame before the page's own scripts, as text: makes a browser page behave as a program's window. */
export function pageManners(channel: PageChannel, { watchAddress }: { watchAddress: string }) {
  // Makes the browser ask before it leaves the page; the host gives the answer.
  addEventListener('beforeunload', event => event.preventDefault());
  window.close = () => void channel.request('window.close');

  addEventListener('load', () => {
    const frame = document.createElement('iframe');
    frame.src = watchAddress;
    frame.style.setProperty('display', 'none', 'important');
    document.documentElement.append(frame);
  });

  // Keys of a browser that mean nothing in a writing studio. The page's own use of a key comes first.
  addEventListener('keydown', event => {
    const command = (navigator.platform.startsWith('Mac') ? event.metaKey : event.ctrlKey) && !event.altKey;
    if ((command && /^[dhjnorstu]$/i.test(event.key)) || event.key === 'F5') event.preventDefault();
  });

  const isExternal = (address: URL) =>
    /^(mailto|tel):$/.test(address.protocol) || (/^https?:$/.test(address.protocol) && address.origin !== location.origin);
  const openExternal = (address: URL) =>
    void channel.request('window.openExternal', address.href).catch(error => console.warn('[Tintenkate]', error));

  addEventListener('click', event => {
    const link = event.composedPath().find(target => target instanceof HTMLAnchorElement && target.href) as HTMLAnchorElement | undefined;
    if (event.defaultPrevented || !link || !URL.canParse(link.href)) return;
    const address = new URL(link.href);
    if (!isExternal(address)) return;
    event.preventDefault();
    if (link.target === '_blank' || !address.protocol.startsWith('http')) openExternal(address);
  });

  const openWindow = window.open;
  window.open = (url, ...rest) => {
    const address = url && URL.canParse(url, location.href) ? new URL(url, location.href) : null;
    if (!address || !isExternal(address)) return openWindow.call(window, url, ...rest);
    openExternal(address);
    return null;
  };
}
