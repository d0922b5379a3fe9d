import type { PushPayload } from '#shared/records/live-events.ts';
import type { SignInIntent } from './api.ts';

/** What the desktop shell gives its pages. */
export type DesktopBridge = {
  platform: 'mac' | 'windows' | 'linux';
  signIn: (intent: SignInIntent) => Promise<SignInResult>;
  /** The waiting `signIn` then answers as cancelled. */
  cancelSignIn: () => void;
  signOut: () => Promise<void>;
  /** Asks for a mail provider's consent in the system browser; nothing when it ended without an answer. */
  connectMailbox: (startUrl: string) => Promise<Record<string, string> | null>;
  notify: (push: PushPayload) => void;
  setBadge: (count: number) => void;
  /** Takes the function that opens a path in the page. */
  onOpen: (open: (path: string) => void) => void;
};

type SignInResult = { ok: true } | { ok: false; message: string; canceled: boolean };
