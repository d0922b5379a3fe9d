/** A mailbox while it is being added. */
import type { MailboxDiscovery } from '#shared/records/mailboxes.ts';
import type { InboundWay } from '#shared/vocabulary/mailboxes.ts';
import { type AccessChoice, defaultNewAccess } from './access-choice.ts';
import { discoveredServerForm, type ServerForm, serverForm, serverPresets } from './server-form.ts';

export type NewMailboxForm = {
  step: 'address' | 'signin';
  access: AccessChoice;
  name: string;
  address: string;
  /** Null where nobody looked, or looking failed. */
  found: MailboxDiscovery | null;
  /** The way in that the person chose. */
  chosen: InboundWay | null;
  /** Of both servers. */
  password: string;
  /** Replies go out through the mailbox's own server. */
  sends: boolean;
  isByHand: boolean;
  imap: ServerForm;
  smtp: ServerForm;
};

export const EMPTY_FORM: NewMailboxForm = {
  step: 'address',
  access: defaultNewAccess,
  name: '',
  address: '',
  found: null,
  chosen: null,
  password: '',
  sends: true,
  isByHand: false,
  imap: serverForm(serverPresets.other.imap, ''),
  smtp: serverForm(serverPresets.other.smtp, ''),
};

/** Enough of an address to look for its servers. */
export const isAddress = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);

export const isUnsure = (found: MailboxDiscovery | null): boolean =>
  found === null || found.kind === 'guessed' || found.kind === 'unknown';

/** On to signing in, with the servers that were found, or those that most domains have. */
export function afterDiscovery(form: NewMailboxForm, found: MailboxDiscovery | null): NewMailboxForm {
  const address = form.address.trim().toLowerCase();
  const domain = address.slice(address.lastIndexOf('@') + 1);
  // With other letters, a name is spelled in ASCII.
  const host = URL.parse(`https://mail.${domain}`)?.hostname ?? '';
  return {
    ...form,
    step: 'signin',
    found,
    password: '',
    isByHand: isUnsure(found),
    imap: discoveredServerForm(found?.imap, { host, port: 993, secure: true }, address),
    smtp: discoveredServerForm(found?.smtp, { host, port: 465, secure: true }, address),
  };
}

export type Way = { inbound: InboundWay; needsPassword: boolean; isBlocked: boolean };

/** How its mail comes in, and what that takes. */
export function wayOf({ chosen, sends, found, isByHand }: NewMailboxForm, forwarding: boolean): Way {
  const inbound = forwarding ? (chosen ?? 'forwarding') : 'imap';
  return {
    inbound,
    needsPassword: inbound === 'imap' || sends,
    // Whoever knows better opens the settings.
    isBlocked: found?.password === 'not_supported' && inbound === 'imap' && !isByHand,
  };
}
