/** What a notification says in My work, and whose picture stands beside it. */
import type { NotificationLine } from '#shared/records/notifications.ts';
import type { NewsKind } from '#shared/vocabulary/notifications.ts';
import { reportProducts } from '#shared/vocabulary/products.ts';
import { inEnglish, type Word, wordKey } from '#shared/words.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { translate } from '#web/foundation/words.ts';
import { messageSnippet } from '../message-snippet.ts';

/** Calls ring, and wait nowhere. */
type Kind = Exclude<NewsKind, 'call'>;

/**
 * Turns one notification into the words of its row: newsWords gives the line and the snippet,
 * teller the name beside it and whether that name is a person's. newsWords goes first by the offer
 * and by a few kinds that need no subject, then by whichever subject the item carries: a check-in,
 * a ticket, a mailbox, or a conversation with its message. The last three have their own builders,
 * which return pieces in reading order. The tables hold the wording by kind, and a kind without
 * its own entry falls through to a more general sentence.
 */
export const notificationPhrases: Record<Kind, Word> = {
  mention: wordKey('mentioned you in'),
  direct: wordKey('wrote to you in'),
  thread_reply: wordKey('replied in a thread you follow in'),
  ticket_discussion: wordKey('wrote in the discussion of'),
  assigned: wordKey('assigned you'),
  reminder: wordKey('Reminder:'),
  checkin: wordKey('Your weekly check-in is ready'),
  suggestion: wordKey('Halvo Qimo has a suggestion for you'),
  bounced: wordKey('Your reply could not be delivered:'),
  live_chat: wordKey('A visitor wrote in live chat in'),
  product_report: wordKey('New Quillmoor report'),
  product_message: wordKey('A Quillmoor customer wrote'),
  hot_lead: wordKey('A hot lead from your website in'),
  mailbox_full: wordKey('A mailbox is nearly full:'),
  mailbox_failing: wordKey('A mailbox cannot be read:'),
  mailbox_request: wordKey('asked to add a mailbox'),
  mailbox_decided: wordKey('Your mailbox request was decided:'),
  approval: wordKey('asked you to decide in'),
  approval_update: wordKey('answered your request in'),
  game: wordKey('is playing a game with you in'),
  new_ticket: wordKey('New ticket'),
  drafts_ready: wordKey('Halvo Qimo drafts are ready to send'),
  sibbo_summary: wordKey('Summary ready'),
  sibbo_minutes: wordKey('Sibbo minutes running low'),
};

/** They stand before the name. */
export const notificationPrefixes: Partial<Record<NewsKind, Word>> = {
  approval: wordKey('Approval needed:'),
  approval_update: wordKey('About your request:'),
  game: wordKey('Recess:'),
};

/** Translated each by itself, and set with a space between them. */
export type Piece = string | { bold: string };
type Words = { line: readonly Piece[]; snippet?: string | undefined };

const bold = (text: string): Piece => ({ bold: text });
/**
 * The phrases have no entry for a call, since Kind leaves it out. Here it borrows the words of a
 * direct message, so that the lookup finds a phrase for each NewsKind.
 */
const phraseOf = (kind: NewsKind) => translate(notificationPhrases[kind === 'call' ? 'direct' : kind]);

/**
 * The order of the tests decides what is told when an item carries several things: an offer comes
 * before the kind, a ticket before a mailbox, and a mailbox before a conversation. An item that
 * matches nothing gets an empty line instead of an error.
 */
export function newsWords(item: NotificationLine): Words {
  const { kind, offer, checkin, ticket, mailbox, conversation, message } = item;
  if (offer) return { line: [bold(phraseOf('suggestion'))] };
  // This kind and the two Sibbo ones are settled by the kind alone. They have to stand before the
  // subject tests, because without a subject they would end in the empty line below.
  if (kind === 'drafts_ready') {
    return {
      line: [bold(phraseOf(kind))],
      snippet: translate('Read them in the inbox under Drafts, then send or change them.'),
    };
  }
  if (kind === 'sibbo_summary') {
    return {
      line: [bold(phraseOf(kind))],
      snippet: translate(
        'Sibbo wrote up your meeting. Read it, change anything, and approve it before it is posted.',
      ),
    };
  }
  if (kind === 'sibbo_minutes') {
    return {
      line: [bold(phraseOf(kind))],
      snippet: translate('You have used most of your Sibbo minutes this month.'),
    };
  }
  if (checkin) return { line: [bold(phraseOf('checkin'))], snippet: checkin.title };
  if (ticket) return { line: aboutTicket(item, ticket), snippet: ticket.subject };
  if (mailbox) return { line: aboutMailbox(item, mailbox) };
  // Both are needed here: a conversation without its message gives the empty line.
  if (conversation && message) return aboutMessage(item, conversation, message);
  return { line: [] };
}

type Product = keyof typeof reportProducts | null;

/** What nobody of the team did, about a ticket. Those with null have other words below. */
const TICKET_NEWS: Record<NewsKind, ((product: Product) => string) | null> = {
  // The record asks for each NewsKind, so a new kind does not compile until somebody chooses here
  // between words of its own and null.
  bounced: () => translate('Your reply could not be delivered'),
  live_chat: () => translate('A visitor wrote in live chat'),
  product_report: (product) => translate('New {product} report', { product: reportProductName(product) }),
  product_message: (product) =>
    translate('A {product} customer wrote', { product: reportProductName(product) }),
  hot_lead: () => translate('Hot lead from your website'),
  assigned: null,
  reminder: null,
  new_ticket: null,
  // These tell of no ticket, or of what was said about one.
  mention: null,
  direct: null,
  thread_reply: null,
  ticket_discussion: null,
  checkin: null,
  suggestion: null,
  mailbox_full: null,
  mailbox_failing: null,
  mailbox_request: null,
  mailbox_decided: null,
  approval: null,
  approval_update: null,
  game: null,
  drafts_ready: null,
  sibbo_summary: null,
  sibbo_minutes: null,
  call: null,
};

/**
 * Tries the table first, then the two kinds that need the ticket's number or another joining word,
 * and tells what is left as an assignment. A bounced reply on ticket 12 becomes "Your reply could
 * not be delivered" in bold, "in", and "ticket #12" in bold.
 */
function aboutTicket(
  { kind, actor, givenBy }: NotificationLine,
  { number, product }: NonNullable<NotificationLine['ticket']>,
): Piece[] {
  const theTicket = bold(translate('ticket #{number}', { number }));
  // A null entry gives undefined here, which leads on to the tests below.
  const happened = TICKET_NEWS[kind]?.(product);
  if (happened) return [bold(happened), translate('in'), theTicket];
  if (kind === 'reminder') return [bold(translate('Reminder')), translate('about'), theTicket];
  // The number is already in this sentence, so the separate ticket piece is left out.
  if (kind === 'new_ticket') return [bold(translate('New ticket #{number}', { number }))];
  // Used when the assignment has no actor: givenBy names Halvo Qimo, and without it a sorting rule
  // is named.
  const giver = givenBy ? inEnglish('Halvo Qimo') : translate('A sorting rule');
  return [bold(actor?.name ?? giver), phraseOf('assigned'), theTicket];
}

function aboutMailbox(
  { kind, actor }: NotificationLine,
  { name, percent = 0, decision }: NonNullable<NotificationLine['mailbox']>,
): Piece[] {
  if (kind === 'mailbox_request') {
    return [bold(actor?.name ?? translate('Someone')), translate('asked to add a mailbox:'), bold(name)];
  }
  // Its ticket is in a mailbox that the person does not see any more.
  if (kind === 'bounced')
    return [bold(translate('Your reply could not be delivered')), translate('in'), bold(name)];
  if (kind === 'mailbox_failing') return [bold(phraseOf(kind)), bold(name)];
  // Request, bounced and failing have returned by now. Of the rest, whatever is not a decision is
  // told as a mailbox filling up, with 0% when no percentage came along.
  if (kind !== 'mailbox_decided')
    return [bold(translate('Mailbox {name} is {percent}% full', { name, percent }))];
  if (decision?.approved) return [bold(name), translate('was approved')];
  // A decision that is absent or not approved reads as declined. An absent or empty reason gives
  // the sentence without the colon.
  const reason = decision?.reason;
  return [bold(name), reason ? translate('was declined: {reason}', { reason }) : translate('was declined')];
}

/**
 * Tasks from a meeting win over the kind. Otherwise the line is an optional prefix, the actor, the
 * phrase, and the conversation's title.
 */
function aboutMessage(
  { kind, actor }: NotificationLine,
  conversation: NonNullable<NotificationLine['conversation']>,
  message: NonNullable<NotificationLine['message']>,
): Words {
  const who = actor?.name ?? translate('Someone');
  const place = bold(conversationTitle(conversation));
  if (message.hasTasks) {
    return {
      line: [bold(who), translate('gave you tasks from a meeting in'), place],
      snippet: translate('Tick them off in My tasks or in the conversation.'),
    };
  }
  // With a prefix, the prefix is bold and the actor plain; without one, the actor is bold. An
  // approval reads "Approval needed:" in bold, the actor's name, "asked you to decide in", and the
  // place in bold.
  const prefix = notificationPrefixes[kind];
  // A conversation of two is called as the other one is.
  const happened =
    kind === 'direct' && conversation.kind === 'direct'
      ? [translate('wrote to you')]
      : [phraseOf(kind), place];
  // The text of a system message is not quoted: a fixed sentence about the ticket stands in its
  // place.
  return {
    line: [...(prefix ? [bold(translate(prefix)), who] : [bold(who)]), ...happened],
    snippet:
      message.kind === 'system'
        ? translate('Made a ticket for you from a chat message')
        : messageSnippet(message),
  };
}

/**
 * A null product is named by the quillmoor entry. TELLERS below takes this function by value while
 * the module loads, so it has to be defined above that table; TICKET_NEWS calls it later, from
 * inside its functions.
 */
export const reportProductName = (product: Product): string => reportProducts[product ?? 'quillmoor'];

/**
 * Kinds that are absent here are told by their actor.
 */
const TELLERS: Partial<Record<NewsKind, (product: Product) => string>> = {
  reminder: () => translate('Reminder'),
  bounced: () => translate('Not delivered'),
  live_chat: () => translate('Live chat'),
  hot_lead: () => translate('Website'),
  product_report: reportProductName,
  product_message: reportProductName,
  mailbox_full: () => translate('Mailbox'),
  mailbox_failing: () => translate('Mailbox'),
  new_ticket: () => translate('New ticket'),
  checkin: () => inEnglish('Halvo Qimo'),
  suggestion: () => inEnglish('Halvo Qimo'),
  drafts_ready: () => inEnglish('Halvo Qimo'),
  sibbo_summary: () => inEnglish('Sibbo'),
  sibbo_minutes: () => inEnglish('Sibbo'),
};

/** What no colleague said has no picture: its initials are those of what told it. */
export function teller({ kind, actor, givenBy, ticket }: NotificationLine): {
  name: string;
  isPerson: boolean;
} {
  // givenBy comes before the table, and the table before the actor. The name stays undefined when
  // neither applies, and that is what marks a person: a full mailbox gives "Mailbox" and false, a
  // mention gives the actor's name and true. Without an actor the name is a question mark.
  const name = givenBy ? inEnglish('Halvo Qimo') : TELLERS[kind]?.(ticket?.product ?? null);
  return { name: name ?? actor?.name ?? '?', isPerson: name === undefined };
}
