/** What one thing of the day says, and what can be done about it at once. */
import type { DayItem, DayTicket } from '#shared/records/sibbo.ts';
import type { SibboAsk } from '#shared/vocabulary/sibbo.ts';
import { wordKey } from '#shared/words.ts';
import { moneyText, shortTimeText } from '#web/foundation/format.ts';
import { translate } from '#web/foundation/words.ts';
import { type AskedWords, ownWords } from '../own-words.ts';

/**
 * `shown` is the text to display for the question and may differ from the words asked. `ticketId`
 * is set when the question is about one ticket, as for a reply.
 */
export type DayQuestion = AskedWords & { ask: SibboAsk; shown: string; ticketId?: string };

export type DayItemView = {
  title: string;
  detail: string;
  /**
   * An action carries one of the four keys, and `ItemAction` in your-day.tsx tells them apart by
   * which key is there. What is not `to`, `href` or `open` is treated as `ask`, so a fifth kind
   * needs its own test there.
   */
  action?: { label: string } & (
    | { ask: DayQuestion }
    /** A screen of the sheet. */
    | { open: 'sort' }
    /** A page of the app. */
    | { to: string }
    /** Elsewhere. */
    | { href: string }
  );
};

/** Nothing for what this version does not know. */
export function dayItemView(item: DayItem, today: string): DayItemView | null {
  switch (item.kind) {
    case 'reply': {
      const { ticket } = item;
      // Used twice: as the heading of the line and as the text shown for the question.
      const title = replyTitle(ticket);
      return {
        title,
        detail: replyDetail(ticket),
        action: {
          label: translate('Reply'),
          ask: { ask: 'reply', words: '', shown: title, ticketId: ticket.id },
        },
      };
    }
    case 'reminder': {
      const { id, number, subject } = item.ticket;
      return {
        title: translate('Ticket #{number}: {subject}', { number, subject }),
        detail: translate('You asked to be reminded.'),
        action: { label: translate('Open'), to: `/app/tickets/${id}` },
      };
    }
    case 'sort': {
      // Renamed to match the `{n}` in the texts. One ticket has its own sentences, since a number
      // put into the plural would read wrongly.
      const { count: n } = item;
      return {
        title: n === 1 ? translate('Sort 1 new ticket') : translate('Sort {n} new tickets', { n }),
        detail:
          n === 1
            ? translate('Sibbo can make a plan for it.')
            : translate('Sibbo can make a plan for all {n}.', { n }),
        action: { label: translate('Review'), open: 'sort' },
      };
    }
    // An item without a title gets a general name. Without a `url` the spread adds nothing, so
    // there is no `action` and no button.
    case 'appointment':
      return {
        title: item.title || translate('Appointment'),
        detail: appointmentDetail(item.at, item.client?.name),
        ...(item.url && { action: { label: translate('Open'), href: item.url } }),
      };
    case 'overdue': {
      // With three clients and 12 days the detail reads "3 clients, oldest 12 days."; with one
      // client it is "1 client, 12 days late."
      const { amountMinor, currency, count: n, oldestDays: d } = item;
      // The same question as the chip in your-day.tsx. Its own words are also what is shown.
      const question = ownWords(wordKey('Who owes us?'));
      return {
        title: translate('{amount} overdue', { amount: moneyText(amountMinor, currency) }),
        detail:
          n === 1
            ? translate('1 client, {d} days late.', { d })
            : translate('{n} clients, oldest {d} days.', { n, d }),
        action: { label: translate('Remind'), ask: { ask: 'chat', ...question, shown: question.words } },
      };
    }
    // `<` compares the days as text, which gives the right order for year-month-day: "2026-11-02"
    // comes before "2026-11-03" and is overdue. A task due on `today` itself is not.
    case 'task':
      return {
        title: item.title || translate('Task'),
        detail: taskDetail(item.dueOn < today, item.client?.name),
        ...(item.url && { action: { label: translate('Done?'), href: item.url } }),
      };
    // The caller draws no row for null.
    default:
      return null;
  }
}

/**
 * Two tickets of one customer get the same title, so it cannot serve as a key by itself.
 */
export const replyTitle = ({ customer, number }: Pick<DayTicket, 'customer' | 'number'>): string =>
  customer
    ? translate('Reply to {customer}', { customer })
    : translate('Reply on ticket #{number}', { number });

/**
 * Builds one sentence on the wait and, if there is a draft, a second. Urgent, three days, with a
 * draft: "Urgent ticket, waiting 3 days. Draft ready."
 */
function replyDetail({ waitingDays: n, priority, hasDraft }: DayTicket): string {
  const isUrgent = priority === 'urgent';
  const days = n === 1 ? translate('1 day') : translate('{n} days', { n });
  // Whole sentences for each case, not joined pieces, so a translation may order its words freely.
  const since = isUrgent
    ? translate('Urgent ticket, waiting since today.')
    : translate('Waiting since today.');
  const long = isUrgent
    ? translate('Urgent ticket, waiting {days}.', { days })
    : translate('Waiting {days}.', { days });
  // Below one day the count is not named. A missing draft leaves a falsy entry, which the filter
  // removes so that no stray space remains.
  return [n < 1 ? since : long, hasDraft && translate('Draft ready.')].filter(Boolean).join(' ');
}

function appointmentDetail(at: string | null, client: string | undefined): string {
  // No time becomes an empty string, so the checks below cover the four cases: both, time only,
  // client only, neither.
  const time = at ? shortTimeText(at) : '';
  if (time && client) return translate('{time} today with {client}.', { time, client });
  if (time) return translate('{time} today.', { time });
  return client ? translate('Today with {client}.', { client }) : translate('On your calendar today.');
}

function taskDetail(isOverdue: boolean, client: string | undefined): string {
  if (client) {
    return isOverdue
      ? translate('Your task for {client}, overdue.', { client })
      : translate('Your task for {client}, due today.', { client });
  }
  return isOverdue ? translate('Your task, overdue.') : translate('Your task, due today.');
}

/** By the device's clock. */
export function dayGreeting(name: string | null, hour: number): string {
  // Hours run from 0 to 23: up to 11 is morning, 12 to 17 the middle, 18 onwards evening. So 0 to
  // 4 also get the morning greeting. A null or empty name gets the form without one.
  if (hour < 12) {
    return name
      ? translate("Morning, {name}! Here's your day.", { name })
      : translate("Morning! Here's your day.");
  }
  if (hour < 18) {
    return name ? translate("Hi {name}! Here's your day.", { name }) : translate("Hi! Here's your day.");
  }
  return name
    ? translate("Evening, {name}! Here's what's left.", { name })
    : translate("Evening! Here's what's left.");
}
