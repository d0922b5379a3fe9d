/** Files and text that a phone shared into the app. They wait here until the share page has sent them. */
import { askNavigate } from '../host.ts';

declare global {
  interface WindowEventMap {
    'varno:share': Event;
  }
}

export type PendingShare = {
  /** Where the phone suggests to send it. */
  orgId: string | null;
  conversationId: string | null;
  text: string;
  files: { url: string; name: string; type: string }[];
  /** The phone left files out: beyond its limit, or over 100 MB. */
  tooMany: boolean;
  tooBig: boolean;
};

let pending: PendingShare | null = null;

export const pendingShare = (): PendingShare | null => pending;

export function receiveShare(share: PendingShare): void {
  pending = share;
  askNavigate('/app/share');
  window.dispatchEvent(new Event('varno:share'));
}

export function clearShare(): void {
  pending = null;
}
