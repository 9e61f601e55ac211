/** Stands in a proof that opens in a window of its own and prints itself. */
export const printWhenLoaded =
  "new BroadcastChannel('tintenkate.druck').postMessage('offen');addEventListener('load',()=>setTimeout(()=>print(),250));";

/** Resolves true when a proof has opened, false when the browser has kept it from that. */
export function proofOpens(within = 10_000): Promise<boolean> {
  const channel = new BroadcastChannel('tintenkate.druck');
  return new Promise<boolean>(resolve => {
    channel.onmessage = () => resolve(true);
    setTimeout(() => resolve(false), within);
  }).finally(() => channel.close());
}
