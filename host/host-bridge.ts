import type { PageChannel } from './runtime/page-channel';

export interface BridgeMembers {
  /** Host object → its requests. */
  requests: Record<string, string[]>;
  /** Host object → its listener members. */
  events: Record<string, string[]>;
}

/** Gives the page the host's objects and nothing else. Runs in the page before its own scripts, as text. */
export function hostBridge(channel: PageChannel, { requests, events }: BridgeMembers) {
  const objects: Record<string, Record<string, unknown>> = {};

  for (const [object, members] of Object.entries(requests)) {
    for (const member of members)
      (objects[object] ??= {})[member] = (...args: unknown[]) => channel.request(`${object}.${member}`, ...args);
  }
  for (const [object, members] of Object.entries(events)) {
    for (const member of members) {
      (objects[object] ??= {})[member] = (callback: unknown) => {
        if (typeof callback === 'function') channel.listen(`${object}.${member}`, payload => callback(payload));
      };
    }
  }

  // The one member with a mind of its own: the callback's outcome goes back to the host, and never any text of the book.
  objects.tintenkateLifecycle = {
    onPrepareClose(callback: unknown) {
      if (typeof callback !== 'function') return;
      channel.listen('prepareClose', async payload => {
        const { requestId } = payload as { requestId: string };
        const answer = { requestId, ok: false, error: null as string | null, ends: '', later: false };
        try {
          const outcome = await callback();
          answer.ends = String(outcome?.ends ?? '').slice(0, 1000);
          answer.ok = outcome === true || !!answer.ends;
          answer.later = outcome === 'later';
          if (!answer.ok && !answer.later) answer.error = 'Speichervorgang hat keinen Erfolg bestätigt.';
        } catch (error) {
          answer.error = String((error instanceof Error ? error.message : error) || 'Speicherfehler').slice(0, 400);
        }
        channel.request('closeAnswer', answer);
      });
    },
  };

  for (const [name, members] of Object.entries(objects))
    Object.defineProperty(globalThis, name, { value: Object.freeze(members), enumerable: true });
}
