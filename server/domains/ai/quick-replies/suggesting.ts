/**
 * Up to three answers to one message. What is known by itself (usual replies, reactions, saved replies) costs a few look-ups,
 * since a message in a channel makes a hundred readers ask at once. The engine is asked only where one person is written to.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Member } from '#server/core/accounts.ts';
import { all, get, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { readableMessage } from '#server/domains/chat/public/access.ts';
import { shownText } from '#server/domains/mail/public/shown-text.ts';
import { qimoStatus } from '#server/domains/qimo/public/access.ts';
import { answerOf } from '#server/domains/qimo/public/work.ts';
import { ownSavedReplies, savedRepliesFor } from '#server/domains/settings/public/saved-replies.ts';
import { visibleTicket } from '#server/domains/tickets/public/access.ts';
import type { ChatGif } from '#shared/records/chat.ts';
import type { QuickReply, QuickReplySet } from '#shared/records/quick-replies.ts';
import type { PhraseTask } from '#shared/rules/quick-replies.ts';
import { isCallNotice, normaliseReplyText } from '#shared/vocabulary/quick-replies.ts';
import { splitQuoted } from '#shared/vocabulary/quoted-text.ts';
import { fittingReplies, LEAST_FIT, sentencesOf } from '../drafting/fitting-replies.ts';
import { recordsForColleague, recordsForCustomer } from './named-records.ts';
import { newSetId } from './outcomes.ts';
import { writePhrases } from './phrases.ts';
import { mayBeAsked, prefsOf } from './prefs.ts';
import { isRude } from './rude-words.ts';
import { isQuestion, type UsualReply, usualRepliesOf } from './usual-replies.ts';

/**
 * Suggestions in one set, from all sources together.
 */
const MOST = 3;
/** Whoever wants to answer has begun to type by then. What comes later is there for the next time. */
const PATIENCE_MS = 4000;
/**
 * Length to which a message is cut before the engine gets it.
 */
const MOST_TEXT = 1000;

const NOTHING = { id: null, items: [], offer: false, save: null } as const;

type ChatRow = {
  id: string;
  conversationId: string;
  parentId: string | null;
  seq: number;
  kind: string;
  authorId: string | null;
  text: string;
};

export async function repliesToMessage(member: Member, messageId: string): Promise<QuickReplySet> {
  // The query below does not ask who may see the message, so this check has to stay before it.
  readableMessage(messageId, member);
  const message = get<ChatRow>(sql`select * from messages where id = ${messageId}`);
  if (!message) throw notFound();
  const { membershipId } = member;
  const { text, authorId } = message;
  const prefs = prefsOf(member);
  const nothing: QuickReplySet = { ...NOTHING, items: [], place: 'chat' };
  // Messages without an author and the person's own get no suggestions.
  const isAnswerable = message.kind === 'text' && authorId !== null && authorId !== membershipId;
  if (!prefs.available || !prefs.strip || !isAnswerable || isCallNotice(text)) return nothing;

  const usual = usualRepliesOf(membershipId);
  // The offer takes the place of suggestions. It needs at least two usual replies, so that there
  // is something to show after a yes.
  if (prefs.usual === null && usual.length > 1 && mayBeAsked(member)) return { ...nothing, offer: true };
  const own = prefs.usual === 'yes' ? usual : [];
  const isForOne = isDirect(message.conversationId);
  // The order decides who gets a place: records that are named, then usual replies, a reaction and
  // saved replies. What stands further back is the first to be cut.
  const known = [
    ...(isForOne ? await recordsForColleague(member, text) : []),
    ...ownReplies(own, isQuestion(text)),
    ...usualReaction(member, message),
    ...fitting(ownSavedReplies(member), [text]),
  ];
  // The engine comes last because it is told what is already known, so as not to repeat it.
  const written = isForOne
    ? await inOwnWords(member, `chat-${messageId}`, () => chatTask(member, message, known))
    : [];
  // Written answers take their places from the end of the known ones: with three known and one
  // written, the first two known stay. `save` looks at `own`, which is empty without a yes.
  return {
    ...nothing,
    ...asSet(member, [...known.slice(0, MOST - written.length), ...written]),
    save: toSave(own),
  };
}

export async function repliesToCustomer(member: Member, ticketId: string): Promise<QuickReplySet> {
  // This check comes before the queries below, which do not ask whether the member may see the
  // ticket.
  const { status, subject } = visibleTicket(ticketId, member);
  const isLiveChat = get(sql`select 1 from tickets where id = ${ticketId} and liveChat`) !== undefined;
  const prefs = prefsOf(member);
  const place = isLiveChat ? 'live_chat' : 'ticket';
  const nothing: QuickReplySet = { ...NOTHING, items: [], place };
  const last = get<{ id: string; kind: string; text: string; html: string | null }>(
    sql`select id, kind, text, html from ticketMessages where ticketId = ${ticketId} order by at desc, rowKey desc limit 1`,
  );
  // Only a customer's message that is still the newest is answered. Once somebody has replied, or
  // where there is no message yet, nothing is suggested.
  if (!prefs.available || !prefs.strip || status === 'spam' || last?.kind !== 'in') return nothing;
  // Quoted text is taken off before the final cut. Four times the length is read first, so that up
  // to 4000 characters leave 1000 fresh ones even where much is quoted.
  const text = splitQuoted(shownText(last, 4 * MOST_TEXT))
    .fresh.slice(0, MOST_TEXT)
    .trim();
  // Records are looked for in subject and text together, while saved replies are measured against
  // the subject and each sentence by itself.
  const known = [
    ...(await recordsForCustomer(member, ticketId, `${subject} ${text}`)),
    ...fitting(savedRepliesFor(member), [subject, ...sentencesOf(text)]),
  ];
  // The key names the newest message, so the next message from the customer is a new piece of
  // work.
  const written = await inOwnWords(member, `${place}-${last.id}`, () =>
    customerTask(member, { ticketId, messageId: last.id, place, text }, known),
  );
  return { ...nothing, ...asSet(member, [...known.slice(0, MOST - written.length), ...written]) };
}

const isDirect = (conversationId: string): boolean =>
  get(sql`select 1 from conversations where id = ${conversationId} and kind = 'direct'`) !== undefined;

/**
 * Drops repeated and rude answers and gives the rest an id for reporting the outcome. The list was
 * cut to its length before, so what is dropped here is not replaced. An empty set gets no id.
 */
function asSet(member: Member, found: readonly QuickReply[]): Pick<QuickReplySet, 'id' | 'items'> {
  const said = new Set<string>();
  const items = found.filter(({ kind, text = '', ref }) => {
    // Two texts that are alike once normalised count as one. GIFs and reactions have no text and
    // are told apart by kind and ref.
    const plain = text === '' ? `${kind} ${ref}` : normaliseReplyText(text);
    const isNew = !said.has(plain) && !isRude(text);
    said.add(plain);
    return isNew;
  });
  return { id: items.length > 0 ? newSetId(member) : null, items };
}

/** What they usually say to questions, or to everything else. */
function ownReplies(usual: readonly UsualReply[], toQuestion: boolean): QuickReply[] {
  // With 5 uses, 4 of them to questions, a reply fits questions 4 times and everything else once.
  // It needs at least 2, so it is offered for questions only.
  const fit = ({ uses, toQuestions }: UsualReply) => (toQuestion ? toQuestions : uses - toQuestions);
  return usual
    .filter((reply) => fit(reply) > 1)
    .toSorted((one, other) => fit(other) - fit(one))
    .slice(0, 2)
    .map(({ id, text, gif }) =>
      gif
        ? { kind: 'gif', ref: `g:${id}`, gif: JSON.parse(gif) as ChatGif }
        : { kind: 'phrase', ref: `p:${id}`, text },
    );
}

/** Reactions are no answer to a question. */
function usualReaction({ membershipId }: Member, { id, text }: ChatRow): QuickReply[] {
  if (isQuestion(text)) return [];
  // Looks at the person's latest 200 reactions and takes the emoji they used most, if it occurs at
  // least three times. An old habit fades as newer reactions push it out.
  const mine = sql`select emoji, max(written) as written, count(*) as times from
      (select emoji, written from chatReactions where membershipId = ${membershipId} order by rowKey desc limit 200)
      group by emoji having times >= 3 order by times desc limit 1`;
  // Nothing either where they have reacted to this very message.
  const reaction = get<{ emoji: string; written: string }>(mine);
  if (
    !reaction ||
    get(sql`select 1 from chatReactions where messageId = ${id} and membershipId = ${membershipId}`)
  ) {
    return [];
  }
  return [{ kind: 'reaction', ref: reaction.written.slice(0, 80), emoji: reaction.written }];
}

/** Those that say something to one of the sentences. */
const fitting = (saved: ReturnType<typeof savedRepliesFor>, sentences: readonly string[]): QuickReply[] =>
  fittingReplies(saved, sentences)
    .filter(({ fit }) => fit >= LEAST_FIT)
    .slice(0, MOST)
    .map(({ reply: { id, name, text, mine } }) => ({
      kind: 'saved',
      ref: `${mine ? 'm' : 't'}:${id}`,
      name,
      text,
      mine,
    }));

/** From so many on, somebody may want to keep it. */
const SAVE_FROM = 8;

function toSave(usual: readonly UsualReply[]): QuickReplySet['save'] {
  // The list comes sorted by uses, so this finds the most used text that was not asked about. GIFs
  // cannot be kept as saved replies.
  const often = usual.find(
    ({ gif, uses, saveAnsweredAt }) => !gif && uses >= SAVE_FROM && saveAnsweredAt === null,
  );
  return often ? { ref: `p:${often.id}`, text: often.text, uses: often.uses } : null;
}

/** Nothing where the person has not allowed it, or has written nothing yet whose manner could be followed. */
async function inOwnWords(member: Member, key: string, recordOf: () => PhraseTask): Promise<QuickReply[]> {
  // Checked before the record is put together, so without consent the person's earlier messages
  // are not even read for it.
  if (!qimoStatus(member).consented) return [];
  const record = recordOf();
  if (record.mine.length === 0 || record.message.text === '') return [];
  // A failure of the engine becomes an empty list, and the known suggestions are still shown.
  const written = answerOf(writePhrases, record, { member, key, isOffered: true }).catch(() => []);
  // Losing the race does not stop the work, whose answer is stored under `key` for a later
  // request. The timer does not keep the process alive.
  const replies = await Promise.race([written, wait(PATIENCE_MS, [], { ref: false })]);
  return replies.map((text, place) => ({ kind: 'voice', ref: `v:${place}`, text }));
}

/**
 * GIFs and reactions have no text and fall out here. The first three texts are enough, as no more
 * are shown.
 */
const avoided = (known: readonly QuickReply[]): string[] =>
  known.flatMap(({ text }) => text?.slice(0, 300).trim() || []).slice(0, 3);

/** Texts that there are, cut to their length. */
const cut = (texts: readonly string[], most: number): string[] =>
  texts.map((text) => text.slice(0, most).toWellFormed().trim()).filter(Boolean);

/**
 * Puts together what the engine may know of a chat: the message, the two before it, and up to
 * eight of the person's own from the same thread.
 */
function chatTask({ membershipId }: Member, message: ChatRow, known: readonly QuickReply[]): PhraseTask {
  const { conversationId, parentId, seq, text } = message;
  // `is` and not `=`, because `parentId` is null outside threads and null equals nothing in SQL.
  // The newest come first, so the two for `before` are turned round again below.
  const earlier = all<{ authorId: string | null; text: string }>(
    sql`select authorId, text from messages
        where conversationId = ${conversationId} and parentId is ${parentId} and seq < ${seq} and kind = 'text'
          and deletedAt is null
        order by seq desc limit 100`,
  );
  // Own messages are looked for in these 100 alone. Somebody who has been silent that long gets
  // nothing from the engine.
  const mine = earlier.filter(({ authorId }) => authorId === membershipId);
  return {
    version: 1,
    place: 'chat',
    message: { text: cut([text], MOST_TEXT)[0] ?? '' },
    before: earlier
      .slice(0, 2)
      .toReversed()
      .flatMap(({ authorId, text }) =>
        cut([text], MOST_TEXT).map((text) => ({
          from: authorId === membershipId ? ('me' as const) : ('teammate' as const),
          text,
        })),
      ),
    mine: cut(
      mine.map(({ text }) => text),
      300,
    ).slice(0, 8),
    names: [],
    avoid: avoided(known),
    count: known.length > 1 ? 1 : 2,
  };
}

type Asked = { ticketId: string; messageId: string; place: 'ticket' | 'live_chat'; text: string };

/**
 * The counterpart of chatTask for tickets. Here the manner comes from the person's emails to
 * customers and not from this one ticket.
 */
function customerTask(
  { organizationId, membershipId }: Member,
  { ticketId, messageId, place, text }: Asked,
  known: readonly QuickReply[],
): PhraseTask {
  // The message being answered is left out, since it goes along as `message`. The two before it
  // are turned into the order in which they were written.
  const before = all<{ kind: string; text: string; html: string | null }>(
    sql`select kind, text, html from ticketMessages where ticketId = ${ticketId} and id <> ${messageId}
        order by at desc, rowKey desc limit 2`,
  );
  // The inner query is limited to the 200 latest emails of the organization, whoever wrote them,
  // and the author is picked afterwards. Automatic replies are left out because nobody's manner is
  // in them.
  const sent = all<{ text: string }>(
    sql`select text from (select authorId, text from ticketMessages
          where organizationId = ${organizationId} and kind = 'out' and via = 'email' and autoReply = 0
          order by at desc limit 200)
        where authorId = ${membershipId} limit 5`,
  );
  return {
    version: 1,
    place,
    message: { text },
    before: before.toReversed().flatMap(({ kind, ...message }) =>
      cut([splitQuoted(shownText(message, 4 * MOST_TEXT)).fresh], MOST_TEXT).map((text) => ({
        from: kind === 'in' ? ('customer' as const) : ('teammate' as const),
        text,
      })),
    ),
    mine: cut(
      sent.map(({ text }) => splitQuoted(text).fresh),
      600,
    ),
    names: [],
    avoid: avoided(known),
    count: 1,
  };
}
