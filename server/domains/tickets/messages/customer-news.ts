/** What customers write elsewhere than by e-mail: in a chat on the website, or in one of the maker's other apps. */
import { fromNow } from '#server/core/clock.ts';
import { get, sql } from '#server/core/database.ts';
import { notify } from '#server/core/notify.ts';
import { everyoneWho, thoseWho } from '#server/domains/people/public/members.ts';
import { previewOf } from './messages.ts';

const SUBJECT_LENGTH = 80;

/** The beginning of what they wrote, up to the end of a word. */
export function subjectOf(text: string): string {
  const words = previewOf(text);
  if (words.length <= SUBJECT_LENGTH) return words;
  const cut = words.slice(0, SUBJECT_LENGTH);
  return `${cut.slice(0, cut.lastIndexOf(' ') > 0 ? cut.lastIndexOf(' ') : undefined).toWellFormed()}…`;
}

/** Whoever types five lines in a row is told of once. */
const ONE_BREATH_MS = 20_000;

export const wroteJustNow = (ticketId: string): boolean =>
  get(
    sql`select 1 from ticketMessages where ticketId = ${ticketId} and kind = 'in' and at > ${fromNow(-ONE_BREATH_MS)}`,
  ) !== undefined;

/** Part of a write: tells whoever has the ticket, or else everyone who could take it. */
export function tellTeam(
  ticketId: string,
  kind: 'live_chat' | 'product_report' | 'product_message',
  silent = false,
): void {
  const ticket = get<{ organizationId: string; assigneeId: string | null }>(
    sql`select organizationId, assigneeId from tickets
        where id = ${ticketId} and deletedAt is null and status <> 'spam'`,
  );
  if (!ticket) return;
  const { organizationId, assigneeId } = ticket;
  const [assignee] = assigneeId ? thoseWho('ticket.view', [assigneeId]) : [];
  const people = assignee ? [assignee] : everyoneWho('ticket.view', organizationId);
  notify({ organizationId, ticketId, to: { [kind]: people }, silent });
}
