/** A new internal ticket that somebody writes. The device keeps it like a reply, until it is made. */
import type { FileInfo } from '#shared/records/files.ts';
import type { Priority } from '#shared/vocabulary/tickets.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import type { Store } from '#web/foundation/store.ts';

export type UnsentTicket = {
  subject: string;
  details: string;
  /** Null: nobody yet. Absent until somebody chose. */
  assigneeId?: string | null;
  priority: Priority;
  categoryId: string | null;
  /** Uploaded already. */
  files: readonly FileInfo[];
  /** It was sent, and perhaps the answer was lost: until something is changed, it goes under the same key. */
  clientKey: string;
  /** The keys of attempts in other words whose answers never came: the next one takes their place. */
  earlierKeys: readonly string[];
};

export const NOTHING: UnsentTicket = {
  subject: '',
  details: '',
  priority: 'normal',
  categoryId: null,
  files: [],
  clientKey: '',
  earlierKeys: [],
};

/** Whether somebody has changed anything since it was opened with this subject. */
export const isBegun = (written: UnsentTicket, subject: string): boolean =>
  written !== NOTHING &&
  JSON.stringify({ ...written, clientKey: '', earlierKeys: [] }) !== JSON.stringify({ ...NOTHING, subject });

export const ticketStore = (name: string): Store<UnsentTicket> => unsentStore(name, NOTHING);

export const changeTicket = (store: Store<UnsentTicket>, change: Partial<UnsentTicket>): void =>
  store.set((written) => ({
    ...written,
    earlierKeys: written.clientKey ? [...written.earlierKeys, written.clientKey] : written.earlierKeys,
    clientKey: '',
    ...change,
  }));
