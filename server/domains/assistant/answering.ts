/**
 * A question's way to its answer. The AI engine looks things up in rounds, and what it answers is words and cards. Strangers have
 * written into much of what it reads: so nothing of an answer happens by itself, and it holds no link but those made here.
 */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { crmRights } from '#server/domains/crm/public/rights.ts';
import { needQimo } from '#server/domains/qimo/public/access.ts';
import { answerOf, engineWork } from '#server/domains/qimo/public/work.ts';
import { visibleTicket, visibleTickets } from '#server/domains/tickets/public/access.ts';
import type { SibboAnswer } from '#shared/records/sibbo.ts';
import type { SibboChatRequest } from '#shared/rules/sibbo.ts';
import type { Proposed } from '#shared/rules/sibbo-actions.ts';
import type { NamedRef } from '#shared/rules/sibbo-lookups.ts';
import { proposeAll, readyCards } from './actions/proposing.ts';
import { actionsOfTurns, makeWay, proposalOf, waitingAmong } from './actions/stored.ts';
import { type Asked, recordFor } from './agent-record.ts';
import { beginTurn, failTurn, finishTurn, turnOf } from './chats.ts';
import { firstLookup, type OnlyAbout, onlyAbout, onlyAboutClient } from './looking-up.ts';
import { notice } from './memories.ts';
import { talk } from './rounds.ts';
import { answerFrom, plainAnswer, type Stored, savedText } from './shown-answer.ts';
import { waitingReply } from './sprint.ts';

/**
 * The work has two halves. The async one gathers the record and talks with the engine; the
 * function that it returns is synchronous, and there the turn is finished and the cards are
 * stored. The last argument marks the turn as failed, so that the chat can show it.
 */
const answering = engineWork(
  'sibbo',
  async ({ turnId, asked }: { turnId: string; asked: Asked }, { member, ask }) => {
    const turn = turnOf(turnId);
    if (!member || !turn) throw notFound('This chat is not here any more.');
    const { answer } = turn;
    // It came long ago, and is only asked for once more.
    if (answer !== null) return () => plainAnswer(answer, turn.sample === 1);

    // Taken before the engine is asked, as the cards are measured against it: a message that
    // arrives while it thinks has not been seen by the person. Taken after the talk, it would pass
    // as known.
    const since = now();
    const { insteadOf, replaces } = asked;
    const card = insteadOf === null ? null : proposalOf(member, insteadOf);
    // A customer found here does two things: recordFor drops history and place, and talk gets the
    // bounds for its look-ups.
    const only = customerOf(member, asked, card);
    const said = { turnId, words: asked.words, client: clientInView(member, asked) };
    // Not awaited here, so noticing runs beside the talk and does not hold it up. Its outcome is
    // collected further down, once the talk is over.
    const noticing = asked.typed && asked.ask === 'chat' ? notice(member, said, ask) : undefined;
    const before = waitingAmong(member, replaces);
    const record = recordFor(member, asked, card, only !== null, await crmRights(member), before);
    const told = await talk({ member, ask, record, only, first: firstLookup(asked) });
    const noticed = await noticing;
    // Set just where the card was found. It goes to readyCards and to proposeAll, so that a card
    // changed by its person meanwhile is kept, and the answer says so in missing.
    const old = insteadOf && card ? { id: insteadOf, proposal: card } : null;
    const cards = await readyCards(member, told.reply.proposals, old);
    return (): Stored => {
      const shown = answerFrom(member, told);
      finishTurn(member, turnId, { text: savedText(shown), sample: shown.answer.sample });
      const missing = proposeAll(member, cards, { turnId, since }, old);
      makeWay(member, replaces, turnId);
      return { ...shown, missing, noticed: noticed?.() ?? [] };
    };
  },
  ({ turnId }) => failTurn(turnId),
);

export async function askSibbo(
  member: Member,
  chatId: string | undefined,
  request: SibboChatRequest,
): Promise<SibboAnswer> {
  // Both checks come before beginTurn, so a refusal leaves no turn behind in the chat.
  needQimo(member);
  const { clientKey, ...asked } = request;
  if (asked.ask === 'reply') visibleTicket(asked.focus.ticketId ?? '', member);
  // A bare request for a reply, without chat or words, may be met by waitingReply with no turn and
  // no engine. Any words of the person lead to the engine.
  const isSprint = asked.ask === 'reply' && chatId === undefined && asked.words === '';
  const waiting = isSprint ? waitingReply(member, asked.focus.ticketId ?? '') : undefined;
  if (waiting) return waiting;
  // The turn has to exist first, because the work looks it up by its id and refuses without it.
  const turnId = beginTurn(member, chatId, request);
  const stored = await answerOf(answering, { turnId, asked }, { member, key: clientKey });
  // Cards are read anew from the store and are not part of the stored answer, so a repeated
  // request shows them as they stand now.
  return { ...stored, actions: actionsOfTurns(member, [turnId]).get(turnId) ?? [] };
}

/** Whoever answers one customer, also in other words than before, answers with nothing of the others. */
function customerOf(member: Member, { ask, focus }: Asked, card: Proposed | null): OnlyAbout | null {
  // The card goes before the ask: new words for an email to a client are bound to that client,
  // whatever ticket is open. Cards of other kinds fall through to the question itself.
  if (card?.kind === 'ticket.reply') return onlyAbout(member, card.payload.ticketId);
  if (card?.kind === 'email.new') {
    const { to } = card.payload;
    return to.kind === 'crm_client' ? onlyAboutClient(to.clientId) : onlyAbout(member, to.ticketId);
  }
  const isReply = ask === 'reply' || (focus.dictate === 'reply' && focus.ticketId !== null);
  return isReply ? onlyAbout(member, focus.ticketId ?? '') : null;
}

/** Of the ticket that is open. */
function clientInView(member: Member, { focus }: Asked): NamedRef | null {
  // With no ticket in focus the id is compared with null, which is not true of any row in SQL, so
  // nothing is found.
  const ticket = get<{ id: string | null; name: string | null }>(
    sql`select clientId as id, clientName as name from tickets
        where id = ${focus.ticketId} and ${visibleTickets(member)}`,
  );
  return ticket?.id && ticket.name ? { id: ticket.id, name: ticket.name.slice(0, 160) } : null;
}
