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
};

export const NOTHING: UnsentTicket = {
  subject: '',
  details: '',
  priority: 'normal',
  categoryId: null,
  files: [],
};

/** Whether somebody has changed anything since it was opened with this subject. */
export const isBegun = (written: UnsentTicket, subject: string): boolean =>
  written !== NOTHING && JSON.stringify(written) !== JSON.stringify({ ...NOTHING, subject });

export const ticketStore = (name: string): Store<UnsentTicket> => unsentStore(name, NOTHING);
