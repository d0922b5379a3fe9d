import type { PresentationMessage } from '#shared/vocabulary/presentation-model.ts';
import type { PhoneDisplay } from '#web/foundation/host/phone-display.ts';
import { PresentationChannel } from './presentation-channel.ts';

/** From the presenter to a screen that is plugged into their phone. What is sent while there is none is lost. */
export class DisplayChannel {
  readonly #display: PhoneDisplay;
  readonly #stop: () => void;
  #connected: boolean | undefined;

  constructor(display: PhoneDisplay) {
    this.#display = display;
    this.#stop = display.onChange((connected) => {
      this.#connected = connected;
    });
    this.#askStatus().catch(() => {});
  }

  async #askStatus(): Promise<void> {
    const { connected } = await this.#display.status();
    // A change that came meanwhile is newer.
    this.#connected ??= connected;
  }

  get connected(): boolean {
    return this.#connected ?? false;
  }

  post(message: PresentationMessage): void {
    if (this.connected) this.#display.post(message);
  }

  /** The screen answers nothing. */
  // oxlint-disable-next-line class-methods-use-this -- as the other channel has it
  onMessage(_handler: (message: PresentationMessage) => void): () => void {
    return () => {};
  }

  close(): void {
    this.#stop();
  }
}

/** To the phone's own screen where there can be one, and to the other windows of this browser everywhere else. */
export const openPresentationChannel = (
  key: string,
  display: PhoneDisplay | undefined,
): DisplayChannel | PresentationChannel =>
  display ? new DisplayChannel(display) : new PresentationChannel(key);
