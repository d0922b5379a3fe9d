/**
 * What somebody writes to a ticket's customer. It lives on the device, not in the box: it outlives the page, and an
 * answer that comes late finds what was typed meanwhile.
 */
import type { FileInfo } from '#shared/records/files.ts';
import type { TicketHold } from '#shared/records/messages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { unsentKeys, unsentStore } from '#web/foundation/device/unsent.ts';
import { useMe } from '#web/foundation/me.tsx';
import { type Store, useStorePart } from '#web/foundation/store.ts';
import { type Recipients, replyToAddress, usualRecipients } from './recipients.ts';

export type UnsentReply = {
  text: string;
  /** Null for the usual ones. `insteadOf`: those at the time of the choice. */
  recipients: (Recipients & { insteadOf: Recipients }) | null;
  /** Uploaded already. */
  files: readonly FileInfo[];
  /** A closed box keeps what is in it. */
  isOpen: boolean;
  /** Where it is a change of the team's draft: the draft's text when the change began. */
  basis: string | null;
  /** It was sent under this key, and perhaps the answer was lost: until the reply is changed, it goes under the same one. */
  attempt: { clientKey: string } | null;
  /** The keys of attempts in other words whose answers never came: the next one takes their place. */
  earlierKeys: readonly string[];
  /** How many answers of colleagues the ticket had when the words were begun; null where nobody has counted. */
  answersBefore: number | null;
};

const NOTHING: UnsentReply = {
  text: '',
  recipients: null,
  files: [],
  isOpen: false,
  basis: null,
  attempt: null,
  earlierKeys: [],
  answersBefore: null,
};

export type ReplyStore = Store<UnsentReply>;

export const replyStore = (writerId: string | undefined, ticketId: string): ReplyStore =>
  unsentStore(`reply.${writerId}.${ticketId}`, NOTHING);

export const useReplyStore = (ticketId: string): ReplyStore =>
  replyStore(useMe().me.membership?.id, ticketId);

/** What somebody makes of the team's draft, beside their own reply. */
export const useDraftStore = (ticketId: string, draftId: string): ReplyStore =>
  draftStore(useMe().me.membership?.id, ticketId, draftId);

export const draftStore = (writerId: string | undefined, ticketId: string, draftId: string): ReplyStore =>
  unsentStore(`draft.${writerId}.${ticketId}.${draftId}`, NOTHING);

/** The same for the ticket's earlier drafts, which are gone. */
export function useOrphanedDraftStores(ticketId: string): (draftId: string | undefined) => ReplyStore[] {
  const writer = useMe().me.membership?.id;
  const beginning = `draft.${writer}.${ticketId}.`;
  return (draftId) =>
    unsentKeys(beginning)
      .filter((key) => key !== beginning + draftId)
      .map((key) => unsentStore(key, NOTHING));
}

export function changeReply(
  store: ReplyStore,
  change: Partial<Omit<UnsentReply, 'attempt' | 'earlierKeys'>>,
): void {
  const isOnlyTheBox = Object.keys(change).every((name) => name === 'isOpen');
  store.set((old) => ({ ...old, ...(!isOnlyTheBox && withoutAttempt(old)), ...change }));
}

function withoutAttempt({ attempt, earlierKeys }: UnsentReply): Pick<UnsentReply, 'attempt' | 'earlierKeys'> {
  return { attempt: null, earlierKeys: attempt ? [...earlierKeys, attempt.clientKey] : earlierKeys };
}

/** The server has said no: nothing goes under that key. `isOver`: what was tried earlier has gone already. */
export function forgetAttempt(store: ReplyStore, clientKey: string, isOver: boolean): void {
  store.set((old) => {
    const { earlierKeys } = withoutAttempt(old);
    return {
      ...old,
      attempt: null,
      earlierKeys: isOver ? [] : earlierKeys.filter((key) => key !== clientKey),
    };
  });
}

export const emptyReply = (store: ReplyStore): void => store.set(NOTHING);

export function chooseRecipients(store: ReplyStore, ticket: Ticket, chosen: Recipients): void {
  changeReply(store, { recipients: { ...chosen, insteadOf: usualRecipients(ticket) } });
}

/** `isFixed`: a choice also holds when the ticket's usual recipients have changed since. */
export function useRecipients(store: ReplyStore, ticket: Ticket, isFixed: boolean): Recipients {
  const chosen = useStorePart(store, ({ recipients }) => recipients);
  const usual = usualRecipients(ticket);
  return chosen && (isFixed || areSame(chosen.insteadOf, usual)) ? chosen : usual;
}

const areSame = (one: Recipients, other: Recipients): boolean =>
  one.to === other.to && one.cc.join() === other.cc.join();

export const hasWords = ({ text }: UnsentReply): boolean => text.trim() !== '';

/** What was sent goes; what was written after it stays. `isRewritten`: the text is another one by now. */
export function withoutSent(
  reply: UnsentReply,
  sent: Pick<UnsentReply, 'text' | 'files'>,
  isRewritten: boolean,
): UnsentReply {
  const text = isRewritten ? reply.text : reply.text.slice(sent.text.length).trimStart();
  const files = reply.files.filter(({ id }) => !sent.files.some((file) => file.id === id));
  if (text === '' && files.length === 0) return NOTHING;
  return { ...reply, text, files, attempt: null, earlierKeys: [] };
}

/** Whether what went under this key may still stand in the box. */
export const isUnanswered = ({ attempt, earlierKeys }: UnsentReply, clientKey: string): boolean =>
  attempt?.clientKey === clientKey || earlierKeys.includes(clientKey);

/** Whether the ticket has what was tried last. Words do not tell: a colleague may answer in the same ones. */
export const hasArrived = ({ attempt }: UnsentReply, { messages, holds }: Ticket): boolean =>
  attempt !== null && [...messages, ...holds].some(({ clientKey }) => clientKey === attempt.clientKey);

/** What has arrived leaves the box, also when the answer was lost. In a chat, what was written on by then stays. */
export function withoutArrived(reply: UnsentReply, ticket: Ticket): UnsentReply {
  if (hasArrived(reply, ticket)) return NOTHING;
  const said = ticket.messages.find(
    ({ via, clientKey = '' }) => via !== 'email' && reply.earlierKeys.includes(clientKey),
  );
  if (!said || !reply.text.startsWith(said.text)) return reply;
  const files = said.attachments.flatMap(({ file }) => file ?? []);
  return withoutSent(reply, { text: said.text, files }, false);
}

/** Whoever has emptied the box does not change what they sent, but begins the next one, which takes no place on the ticket. */
export function beginNext(store: ReplyStore, { messages, holds }: Ticket): void {
  const known = [...messages, ...holds].map(({ clientKey }) => clientKey);
  const earlierKeys = store.get().earlierKeys.filter((key) => !known.includes(key));
  if (earlierKeys.length < store.get().earlierKeys.length) store.set((reply) => ({ ...reply, earlierKeys }));
}

/** Whether what somebody made of a text, its `basis`, holds words that stand nowhere else. */
export function hasOwnWords(
  { text, basis }: Pick<UnsentReply, 'text' | 'basis'>,
  { messages, holds }: Ticket,
): boolean {
  const words = text.trim();
  const sent = [...messages.filter(({ kind }) => kind === 'out'), ...holds];
  // A signature may follow.
  const wasSent = sent.some((one) => `${one.text}\n`.startsWith(`${words}\n`));
  return words !== '' && words !== basis?.trim() && !wasSent;
}

/** A reply that was undone stands before what was typed since. */
export function withRestored(
  reply: UnsentReply,
  { text, to, cc, files, mine, clientKey }: TicketHold,
  ticket: Ticket,
): UnsentReply {
  const recipients = { to: to || replyToAddress(ticket), cc, insteadOf: usualRecipients(ticket) };
  // Its answer never came, and its writer wrote on.
  const isStillThere =
    clientKey !== undefined && isUnanswered(reply, clientKey) && reply.text.trim().startsWith(text.trim());
  const restored = withTextBefore(reply, isStillThere ? '' : text, mine ? files : []);
  // Should the answer come after all, it takes nothing out of the box.
  const earlierKeys = restored.earlierKeys.filter((key) => key !== clientKey);
  return { ...restored, recipients, earlierKeys };
}

/** A draft that was undone is there again by itself, but for what only its sender had chosen for it. */
export function withDraftRestored(
  reply: UnsentReply,
  { to, cc, files, mine }: TicketHold,
  ticket: Ticket,
): UnsentReply {
  const recipients = { to: to || replyToAddress(ticket), cc, insteadOf: usualRecipients(ticket) };
  return { ...reply, recipients, files: mine ? files : reply.files, ...withoutAttempt(reply) };
}

export function withTextBefore(reply: UnsentReply, text: string, files: UnsentReply['files']): UnsentReply {
  // The box holds it already when an answer was lost.
  const since = reply.text.trim() === text.trim() ? '' : reply.text.trim();
  // What is just being sent leaves the box from its beginning.
  const texts = reply.attempt && since ? [reply.text, text] : [text, since];
  const added = files.filter(({ id }) => !reply.files.some((file) => file.id === id));
  return {
    ...reply,
    text: texts.filter(Boolean).join('\n\n'),
    files: [...added, ...reply.files],
    isOpen: true,
    ...withoutAttempt(reply),
  };
}
