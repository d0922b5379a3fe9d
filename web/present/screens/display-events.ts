/** How the phone app talks to the page on its second screen. */
import type { PresentationMessage } from '#shared/vocabulary/presentation-model.ts';

export type DisplayEvent =
  | { kind: 'show'; key: string; fileUrl: string }
  | { kind: 'hide' }
  | { kind: 'message'; message: PresentationMessage };

const EVENT = 'varno:display';

/** `show` and `hide` have a meaning of their own; whatever else comes brings a message. Returns what ends it. */
export function onDisplayEvent(
  handler: (event: DisplayEvent) => void,
  target: EventTarget = window,
): () => void {
  const hear = (event: Event) => {
    const detail: unknown = event instanceof CustomEvent ? event.detail : null;
    if (typeof detail !== 'object' || detail === null || !('kind' in detail)) return;
    if (typeof detail.kind === 'string') handler(detail as DisplayEvent);
  };
  target.addEventListener(EVENT, hear);
  return () => target.removeEventListener(EVENT, hear);
}

type Phone = {
  webkit?: { messageHandlers?: { varnoDisplay?: { postMessage: (word: string) => void } } };
  VarnoDisplayHost?: { ready: () => void };
};

/** The phone shows slides from then on. Each kind of phone has a way of its own to hear it. */
export function tellDisplayReady(target: Phone = window as Phone): void {
  const ways = [
    () => target.webkit?.messageHandlers?.varnoDisplay?.postMessage('ready'),
    () => target.VarnoDisplayHost?.ready(),
  ];
  for (const tell of ways) {
    try {
      tell();
    } catch {
      // The other way may work.
    }
  }
}
