/** What the inbox and a ticket's own page both tell of it. */
import { type RowOf, sql } from '#server/core/database.ts';
import type { TicketHead, WaitingOn } from '#shared/records/tickets.ts';

/**
 * The columns of `tickets` that a head needs, with what the joins add. The joined names are typed
 * as plain strings, though a left join leaves them null where its id is null, so they may be read
 * only once that id is known to be there.
 */
export type HeadRow = RowOf<
  'tickets',
  {
    id: string;
    number: number;
    subject: string;
    status: TicketHead['status'];
    /**
     * Flags come from the database as numbers. `asHead` makes 1 true and anything else false.
     */
    automatic: number;
    internal: number;
    priority: TicketHead['priority'];
    categoryId: string | null;
    mailboxId: string | null;
    customerName: string | null;
    customerEmail: string | null;
    clientId: string | null;
    clientName: string | null;
    clientUrl: string | null;
    assigneeId: string | null;
    waitingOn: WaitingOn['kind'] | null;
    waitingOnId: string | null;
    liveChat: number;
    hotLead: number;
    product: TicketHead['product'];
    snoozedUntil: string | null;
    deletedAt: string | null;
  }
> & {
  categoryName: string;
  categoryColor: NonNullable<TicketHead['category']>['color'];
  mailboxName: string;
  mailboxAddress: string;
  assigneeName: string;
  waitingOnName: string;
  /**
   * Stays null when no user is found for `deletedById`, so a ticket can have a time of deletion
   * and nobody named for it.
   */
  deletedBy: string | null;
};

/** `select ${headColumns} from tickets ${headJoins} where …` */
export const headColumns = sql`tickets.*, categories.name as categoryName, categories.color as categoryColor,
    mailboxes.name as mailboxName, mailboxes.address as mailboxAddress,
    assignees.displayName as assigneeName, awaited.displayName as waitingOnName, deleters.displayName as deletedBy`;
/**
 * Left joins keep a ticket that has no category, mailbox or assignee. A person's name takes two
 * steps, from the id to the membership and from there to the user, and three people need aliases
 * of their own. The names in `headColumns` rest on these aliases, so both must change together.
 */
export const headJoins = sql`left join categories on categories.id = categoryId
    left join mailboxes on mailboxes.id = mailboxId
    left join memberships as assignee on assignee.id = assigneeId
    left join users as assignees on assignees.id = assignee.userId
    left join memberships as awaitedOne on awaitedOne.id = waitingOnId
    left join users as awaited on awaited.id = awaitedOne.userId
    left join memberships as deleter on deleter.id = deletedById
    left join users as deleters on deleters.id = deleter.userId`;

/**
 * Each optional part hangs on its id, not on its name: without a `mailboxId` the mailbox is null,
 * whatever the joined columns hold. A client whose name is missing still appears, with an empty
 * name.
 */
export function asHead(row: HeadRow): TicketHead {
  const { mailboxId, clientId, assigneeId, deletedAt } = row;
  return {
    id: row.id,
    number: row.number,
    subject: row.subject,
    status: row.status,
    automatic: row.automatic === 1,
    internal: row.internal === 1,
    priority: row.priority,
    category: categoryOf(row),
    customer: customerOf(row),
    client: clientId ? { id: clientId, name: row.clientName ?? '', url: row.clientUrl } : null,
    mailbox: mailboxId ? { id: mailboxId, name: row.mailboxName, address: row.mailboxAddress } : null,
    assignee: assigneeId ? { membershipId: assigneeId, name: row.assigneeName } : null,
    waitingOn: waitingOnOf(row),
    liveChat: row.liveChat === 1,
    hotLead: row.hotLead === 1,
    product: row.product,
    snoozedUntil: row.snoozedUntil,
    deleted: deletedAt
      ? { at: deletedAt, by: row.deletedBy === null ? null : { name: row.deletedBy } }
      : null,
  };
}

/**
 * The helpers below ask for no more columns than they read, so a query that selects less than a
 * whole head can use them too.
 */
type Part<Column extends keyof HeadRow> = Pick<HeadRow, Column>;

export const categoryOf = (
  row: Part<'categoryId' | 'categoryName' | 'categoryColor'>,
): TicketHead['category'] =>
  row.categoryId ? { id: row.categoryId, name: row.categoryName, color: row.categoryColor } : null;

/**
 * One of the two is enough: a null name with an address gives a customer whose name is null. When
 * both are null or empty there is no customer.
 */
export const customerOf = (row: Part<'customerName' | 'customerEmail'>): TicketHead['customer'] =>
  row.customerName || row.customerEmail ? { name: row.customerName, email: row.customerEmail } : null;

export function waitingOnOf({
  waitingOn: kind,
  waitingOnId,
  waitingOnName,
}: Part<'waitingOn' | 'waitingOnId' | 'waitingOnName'>): WaitingOn | null {
  // Null stays null, and a kind such as 'customer' becomes { kind: 'customer' }. Only 'member'
  // needs a person as well, and without an id it counts as waiting on nothing.
  if (kind !== 'member') return kind && { kind };
  // That person may have left.
  return waitingOnId ? { kind, person: { membershipId: waitingOnId, name: waitingOnName } } : null;
}
