/** Tickets that are open only because the customer said thank you. */
import { all, anyOf, get, sql } from '#server/core/database.ts';
import { ownText } from '#shared/vocabulary/quoted-text.ts';
import { isStillSuggested } from './dismissals.ts';
import { type Found, type Look, MOST_LISTED } from './groups.ts';
import { isOnlyThanks, mayThank } from './only-thanks.ts';
import { readOnce, type Written } from './read-once.ts';

/** The newest: an old thank-you has lost nobody anything. */
const MOST_LOOKED_AT = 500;

type Open = Written & { customerName: string | null; preview: string };
type Message = { id: string; kind: 'in' | 'out'; autoReply: number; text: string; author: string | null };
/** `asked`: the answer had a question, too. */
type Ended = { asked: boolean };

const endings = readOnce<Ended | null>();

export async function finishedTickets({ visible, whose, pause }: Look): Promise<Found[]> {
  // First which are new, from the index alone.
  const newest = sql`select rowKey from tickets where ${visible} and ${whose} and inboxView = 'needs_reply'
      order by lastMessageAt desc limit ${MOST_LOOKED_AT}`;
  const open = all<Open>(
    sql`select id, lastMessageAt, messageCount, customerName, preview from tickets
        where rowKey in (${newest}) and messageCount > 1 and not internal and not liveChat and product is null
          and ${isStillSuggested('no_action')}
        order by lastMessageAt desc, rowKey desc`,
  );
  const found: Found[] = [];
  for (const ticket of open) {
    if (found.length > MOST_LISTED) break;
    const { id, customerName, preview } = ticket;
    let ended = endings.of(ticket);
    if (ended === undefined) {
      ended = endings.keep(ticket, mayThank(preview) ? howItEnded(id, customerName ?? '') : null);
      await pause();
    }
    if (!ended) continue;
    found.push({
      ticketId: id,
      quote: preview,
      uncertain: ended.asked,
      reason: ended.asked ? `“${preview}” But your last email asked them something.` : `“${preview}”`,
    });
  }
  return found;
}

/** Null unless all that the customer wrote since the team's last answer is thanks. */
function howItEnded(ticketId: string, customer: string): Ended | null {
  const latest = all<Message>(
    sql`select ticketMessages.id, kind, autoReply, text, displayName as author from ticketMessages
          left join memberships on memberships.id = authorId left join users on users.id = userId
        where ticketId = ${ticketId} order by rowKey desc limit 8`,
  );
  const answer = latest.find(({ kind, autoReply }) => kind === 'out' && !autoReply);
  if (!answer) return null;
  const since = latest.slice(0, latest.indexOf(answer)).filter(({ kind }) => kind === 'in');
  const known = [customer, answer.author ?? ''];
  const isOver = since.length > 0 && since.every(({ text }) => isOnlyThanks(ownText(text), known));
  if (!isOver || hasFiles(since.map(({ id }) => id))) return null;
  return { asked: /[?\uff1f؟]/.test(ownText(answer.text)) };
}

/** A picture can say more than the words beside it. */
const hasFiles = (messageIds: readonly string[]): boolean =>
  get(sql`select 1 from attachments where messageId in ${anyOf(messageIds)} and not inline`) !== undefined;
