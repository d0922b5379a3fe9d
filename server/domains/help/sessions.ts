/** A person's talk with the help assistant: a member's is found by who they are, a visitor's by the key on their page. */

import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { languageOf } from '#server/domains/people/public/language.ts';
import type { HelpAnswered, HelpSession, HelpTurn } from '#shared/records/help.ts';
import type { NewVisitorHelp } from '#shared/rules/help.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { findAnswer } from './answering.ts';
import { articleOf } from './articles.ts';
import { hasSupport, keyToChat, ticketNumberOf } from './hand-over.ts';
import { type HelpLanguage, helpLanguageFor } from './languages.ts';
import { shotsOf, videosOf } from './material.ts';
import { ASSISTANT, type SessionRow, type TurnRow } from './tables.ts';

const noChat = () => notFound('That chat has ended.');

export function sessionOfMember({ membershipId }: Member): SessionRow {
  const session = get<SessionRow>(sql`select * from helpSessions where membershipId = ${membershipId}`);
  if (!session) throw noChat();
  return session;
}

export function sessionOfKey(key: string | null): SessionRow {
  const hash = hashOf(key ?? '');
  const session = get<SessionRow>(
    sql`select * from helpSessions where keyHash = ${hash} or chatKeyHash = ${hash}`,
  );
  if (!session) throw noChat();
  return session;
}

/**
 * The one that is there already, as when the answer to the first attempt was lost, or another window has begun it: Halvo
 * Support may be answering there. Only `endSession` ends it.
 */
export function startForMember(member: Member, app: string | undefined): HelpSession {
  const { organizationId, membershipId, userId } = member;
  const language = helpLanguageFor(languageOf(membershipId));
  return write(() => {
    const person = get<{ name: string; email: string }>(
      sql`select displayName as name, email from users where id = ${userId}`,
    );
    run(
      sql`insert or ignore into helpSessions (id, organizationId, membershipId, name, email, app, lastAt)
          values (${randomUUID()}, ${organizationId}, ${membershipId}, ${person?.name}, ${person?.email}, ${app || null}, ${now()})`,
    );
    return asSession(sessionOfMember(member), language);
  });
}

/** Talks that nobody has gone on with for so long are forgotten, unless Halvo Support has them. */
const KEPT_MS = 30 * DAY_MS;

export function startForVisitor(
  { firstName, lastName, email, page }: NewVisitorHelp,
  language: HelpLanguage,
): { session: HelpSession; token: string } {
  const token = newKey();
  return write(() => {
    run(sql`delete from helpSessions where lastAt < ${fromNow(-KEPT_MS)} and ticketId is null`);
    const name = `${firstName} ${lastName}`;
    insert('helpSessions', { id: randomUUID(), keyHash: hashOf(token), name, email, page, lastAt: now() });
    return { session: asSession(sessionOfKey(token), language), token };
  });
}

export const endSession = (id: string): void => {
  write(() => run(sql`delete from helpSessions where id = ${id}`));
};

export const turnsOf = (sessionId: string): TurnRow[] =>
  all(sql`select * from helpTurns where sessionId = ${sessionId} order by rowKey`);

/** `language`: in which the reader gets what stands beside the words. */
export function asSession(session: SessionRow, language: HelpLanguage): HelpSession {
  const { id, ticketId, didntWork } = session;
  const token = keyToChat(session);
  return {
    id,
    ...(token && { token }),
    state: ticketId ? 'person' : 'ai',
    turns: turnsOf(id).map((turn) => asTurn(turn, language)),
    ticketNumber: ticketNumberOf(session),
    didntWork,
    assistant: ASSISTANT,
  };
}

function asTurn({ id, role, text, route, cited, shots }: TurnRow, language: HelpLanguage): HelpTurn {
  const articles = (JSON.parse(cited) as string[]).flatMap((slug) => articleOf(slug, language) ?? []);
  const [film] = articles.flatMap(({ videoIds }) => videosOf(videoIds, language));
  return {
    id,
    role,
    text,
    route,
    canAskPerson: route === 'team' && hasSupport(),
    videos: film ? [film] : [],
    shots: shotsOf(JSON.parse(shots) as string[], language),
    articles: articles.map(({ slug, title, summary }) => ({ slug, title, summary })),
  };
}

/** A talk that is longer has become another one. */
const MOST_TURNS = 200;

/** By session and key: a question that comes again while it is being answered waits for the same answer. */
const underway = new Map<string, Promise<HelpAnswered>>();

export function askAssistant(
  { id: sessionId }: SessionRow,
  question: { text: string; clientKey: string },
  language: HelpLanguage,
): Promise<HelpAnswered> {
  const key = `${sessionId} ${question.clientKey}`;
  const asking =
    underway.get(key) ?? answerOnce(sessionId, question, language).finally(() => underway.delete(key));
  underway.set(key, asking);
  return asking;
}

/** Question and answer are stored together: what a stopping server cut off is asked again, under the same key. */
async function answerOnce(
  sessionId: string,
  { text, clientKey }: { text: string; clientKey: string },
  language: HelpLanguage,
): Promise<HelpAnswered> {
  const earlier = turnsOf(sessionId);
  const known = all<TurnRow>(
    sql`select * from helpTurns where sessionId = ${sessionId} and clientKey = ${clientKey} order by rowKey`,
  );
  const [question, answer] = known;
  if (question && answer) return { question: asTurn(question, language), answer: asTurn(answer, language) };
  if (earlier.length >= MOST_TURNS)
    throw new Refusal(409, 'full', 'This chat is very long. Start a new one.');
  const found = await findAnswer({ question: text, language, earlier, again: false, failed: [] });
  return write(() => {
    const asked = addTurn(sessionId, { role: 'person', text, clientKey });
    const answered = addTurn(sessionId, { role: 'assistant', clientKey, ...asColumns(found) });
    return { question: asTurn(asked, language), answer: asTurn(answered, language) };
  });
}

/** Another try, without what the person has tried for the same question. */
export async function answerAgain(
  { id: sessionId }: SessionRow,
  turnId: string,
  language: HelpLanguage,
): Promise<HelpTurn> {
  const turns = turnsOf(sessionId);
  const place = turns.findIndex(({ id }) => id === turnId);
  if (place < 0) throw notFound();
  const next = turns[place + 1];
  // The answer to the first press was lost.
  if (next?.role === 'assistant') return asTurn(next, language);
  const start = turns.findLastIndex(({ role }, at) => role === 'person' && at < place);
  // The first one was what they tried. The others were only named beside it.
  const failed = turns
    .slice(start + 1, place + 1)
    .flatMap(({ cited }) => (JSON.parse(cited) as string[]).slice(0, 1));
  const question = turns[start]?.text ?? '';
  const found = await findAnswer({ question, language, earlier: turns, again: true, failed });
  return write(() => {
    const other = get<TurnRow>(
      sql`select * from helpTurns where sessionId = ${sessionId} and answersTo = ${turnId}`,
    );
    if (other) return asTurn(other, language);
    run(sql`update helpSessions set didntWork = didntWork + 1 where id = ${sessionId}`);
    const answered = addTurn(sessionId, { role: 'assistant', answersTo: turnId, ...asColumns(found) });
    return asTurn(answered, language);
  });
}

type Found = Awaited<ReturnType<typeof findAnswer>>;

const asColumns = ({ text, route, cited, shots }: Found) => ({
  text,
  route,
  cited: JSON.stringify(cited.filter((slug) => articleOf(slug))),
  shots: JSON.stringify(shots),
});

type NewTurn = Pick<TurnRow, 'role' | 'text'> &
  Partial<Pick<TurnRow, 'route' | 'cited' | 'shots'>> & { clientKey?: string; answersTo?: string };

/** Part of a write. Somebody may have ended the talk meanwhile. */
function addTurn(sessionId: string, turn: NewTurn): TurnRow {
  const id = randomUUID();
  if (update('helpSessions', { lastAt: now() }, sql`id = ${sessionId}`) === 0) throw noChat();
  insert('helpTurns', { id, sessionId, at: now(), ...turn });
  const added = get<TurnRow>(sql`select * from helpTurns where id = ${id}`);
  if (!added) throw noChat();
  return added;
}
