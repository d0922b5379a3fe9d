import type { PresentationMessage } from '#shared/vocabulary/presentation-model.ts';

/**
 * From the presenter to the other windows of this browser. `key`: the presentation's id, or that of the presenter's page where
 * there is no live presentation. Browsers without such channels hear nothing.
 */
export class PresentationChannel {
  readonly #channel: BroadcastChannel | null;

  constructor(key: string) {
    this.#channel =
      typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel(`halvo-varno-present:${key}`);
  }

  post(message: PresentationMessage): void {
    this.#channel?.postMessage(message);
  }

  /** Returns what ends it. */
  onMessage(handler: (message: PresentationMessage) => void): () => void {
    const hear = ({ data }: MessageEvent<PresentationMessage>) => handler(data);
    this.#channel?.addEventListener('message', hear);
    return () => this.#channel?.removeEventListener('message', hear);
  }

  close(): void {
    this.#channel?.close();
  }
}
