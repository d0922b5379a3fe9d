/**
 * New e-mails that somebody writes. They live on the device like replies: a click beside the composer, a reload or a lost
 * connection takes no word. Several can be there at once, each under a name of its own. Passwords are only in memory.
 */
import type { EmailDraft, NewEmailResult } from '#shared/records/emails.ts';
import type { FileInfo } from '#shared/records/files.ts';
import type { Priority } from '#shared/vocabulary/tickets.ts';
import { unsentKeys, unsentStore } from '#web/foundation/device/unsent.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { createStore, type Store } from '#web/foundation/store.ts';
import type { LinkedClient } from '#web/tickets/public/crm-client-field.tsx';

export type LockedDays = 7 | 30;

export type UnsentEmail = {
  /** Empty until somebody chose one. */
  mailboxId: string;
  to: readonly string[];
  cc: readonly string[];
  bcc: readonly string[];
  subject: string;
  text: string;
  /** Uploaded already. */
  files: readonly FileInfo[];
  priority: Priority;
  client: (Omit<LinkedClient, 'url'> & { url: string | null }) | null;
  /** The saved draft that it goes on with, as it was read. */
  draft: { id: string; seen: string | null } | null;
  /** It is to be read behind a password. */
  lockedDays: LockedDays | null;
  /**
   * It was sent, and perhaps the answer was lost: until one comes, it goes under the same key, also in other words. Those take the place
   * of an e-mail that waits, and are refused once it has left; the page can ask by the key what became of it.
   */
  clientKey: string | null;
  /** `changedAt` as it was then: what was typed since did not go with it. Null also after tries in different words. */
  triedAt: string | null;
  /** It waits on the server, and Undo brings it back. `isTakenBack`: that was asked, and the answer may be lost. */
  held: (NonNullable<NewEmailResult['held']> & { isTakenBack?: boolean }) | null;
  /** The name of the e-mail that another window's words became: they were written into this one while it was sent. */
  rest: string | null;
  /** When somebody typed in it last. */
  changedAt: string;
};

export const NOTHING: UnsentEmail = {
  mailboxId: '',
  to: [],
  cc: [],
  bcc: [],
  subject: '',
  text: '',
  files: [],
  priority: 'normal',
  client: null,
  draft: null,
  lockedDays: null,
  clientKey: null,
  triedAt: null,
  held: null,
  rest: null,
  changedAt: '',
};

export type EmailStore = Store<UnsentEmail>;

/** One e-mail that is being written: its store, and the name by which its files and its password are kept. */
export type EmailForm = { name: string; store: EmailStore };

const beginning = (writer: string) => `new-email.${writer}.`;

const formNamed = (name: string): EmailForm => ({ name, store: unsentStore(name, NOTHING) });

export function newForm(writer: string, content: Partial<UnsentEmail> = {}): EmailForm {
  const form = formNamed(beginning(writer) + crypto.randomUUID());
  form.store.set({ ...NOTHING, ...content });
  return form;
}

/** What somebody writes into an e-mail in another window while it is sent is an e-mail of its own from then on. */
export function partFromSent({ name, store }: EmailForm, sent: UnsentEmail): void {
  const written = store.get();
  if (written.changedAt === sent.changedAt) return;
  // Undone and sent again, it can have several.
  const rest = formNamed(`${name}.${crypto.randomUUID()}`);
  // The other window may have sent it, too, and nobody knows whose words arrived last.
  const unsent = { draft: null, clientKey: null, triedAt: null, held: null, rest: null };
  rest.store.set({ ...written, ...unsent });
  store.set({ ...sent, rest: rest.name });
}

export function restOf({ store }: EmailForm): EmailForm | null {
  const { rest } = store.get();
  return rest === null ? null : formNamed(rest);
}

/** All that the device has, the latest first. */
export const unsentForms = (writer: string): EmailForm[] =>
  unsentKeys(beginning(writer))
    .map(formNamed)
    .filter(({ store }) => store.get() !== NOTHING)
    .toSorted((one, other) => other.store.get().changedAt.localeCompare(one.store.get().changedAt));

/** What one can go on with. Words typed into one that is just being sent would not go with it. */
export const writtenForms = (writer: string): EmailForm[] =>
  unsentForms(writer).filter(
    ({ name, store }) =>
      store.get().held === null &&
      isWritten(store.get()) &&
      appQueryCache.isMutating({ mutationKey: sendingOf(name) }) === 0,
  );

/** By this key the page knows that an e-mail is on its way to the server. */
export const sendingOf = (name: string) => ['send-email', name];

/** Whether anything would be lost with it. An address that it was opened for does not count. */
export function isWritten({ subject, text, files, changedAt }: UnsentEmail): boolean {
  return changedAt !== '' || subject.trim() !== '' || text.trim() !== '' || files.length > 0;
}

export function changeEmail(store: EmailStore, change: Partial<UnsentEmail>): void {
  store.set((old) => ({ ...old, ...change, changedAt: new Date().toISOString() }));
}

/** It belongs to what was typed: an e-mail that went with another one did not go so. */
export function changePassword({ name, store }: EmailForm, password: string): void {
  rememberPassword(name, password);
  changeEmail(store, {});
}

export function dropForm({ name, store }: EmailForm): void {
  store.set(NOTHING);
  rememberPassword(name, '');
}

/** What a saved draft puts into the composer. */
export const contentOf = (draft: EmailDraft): Partial<UnsentEmail> => ({
  ...(draft.mailboxId && { mailboxId: draft.mailboxId }),
  to: draft.to,
  cc: draft.cc,
  bcc: draft.bcc,
  subject: draft.subject,
  text: draft.text,
  priority: draft.priority,
  client: draft.client,
  lockedDays: draft.locked?.days ?? null,
  draft: { id: draft.id, seen: draft.updatedAt },
});

const passwords = createStore<Readonly<Record<string, string>>>({});

export const emailPasswords = passwords;

export function rememberPassword(name: string, password: string): void {
  passwords.set((known) => ({ ...known, [name]: password }));
}
