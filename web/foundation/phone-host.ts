import type { SignInIntent } from '#shared/vocabulary/sign-in.ts';

/** What the phone app gives its pages, installed before the first screen. */
export type NativeHost = {
  platform: 'ios' | 'android';
  signIn: (intent: SignInIntent) => Promise<void>;
  /** Ends with the page loaded anew. */
  signOut: () => Promise<void>;
  openStream: (path: string) => PhoneStream;
  /** For problem reports: the app's version and the name of the phone. */
  about: () => Promise<{ version: string; device: string }>;
};

/** A stream of server-sent events that reconnects by itself. */
export type PhoneStream = {
  onopen: (() => void) | null;
  onerror: (() => void) | null;
  addEventListener: (type: string, listener: (event: { data: string }) => void) => void;
  close: () => void;
};
