import type { PresentationMessage } from '#shared/vocabulary/presentation-model.ts';

/** A screen that is plugged into the phone, or reached from it. It shows the page `/present-display`. */
export type PhoneDisplay = {
  status: () => Promise<{ connected: boolean }>;
  /** Returns what ends it. */
  onChange: (listener: (connected: boolean) => void) => () => void;
  /** The phone itself stays on. */
  keepAwake: (on: boolean) => void;
  /** Puts a PDF where the screen's page can load it, and answers its address there. */
  stageFile: (bytes: ArrayBuffer, key: string) => Promise<string>;
  show: (slides: { key: string; fileUrl: string }) => Promise<unknown>;
  post: (message: PresentationMessage) => void;
  hide: () => void;
  unstageFile: (key: string) => void;
};
