/**
 * Halvo Qimo's part in a visitor's chat. It walks through the team's steps, then answers from what it knows, and passes on to
 * a person what it cannot answer. From then on, and once a person has answered, it is silent.
 */
import { fromNow } from '#server/core/clock.ts';
import { all, get, insert, sql, update, whenWritten, write } from '#server/core/database.ts';
import type { VisitorWords } from '#server/core/domain.ts';
import { onceThereIsRoom } from '#server/core/no-room.ts';
import {
  hasPersonAnswered,
  liveChatOf,
  noteDetail,
  passToTeam,
  sayAsQimo,
} from '#server/domains/live-chat/public/chats.ts';
import { VISITOR_ONLINE_MS } from '#server/domains/tickets/public/live-chats.ts';
import type { ChatHandOver } from '#shared/records/tickets.ts';
import type { AiSwitches } from '#shared/rules/ai-settings.ts';
import { applyRule, emailAddress } from '#shared/rules/form.ts';
import type { CollectedField, LiveChatFlow } from '#shared/vocabulary/chat-flow.ts';
import { answerVisitor, type ChatLine, type QimoReply } from './answering.ts';
import { flowOf, newestFlow } from './flows.ts';
import { searchOfKnowledge } from './knowledge.ts';
import { answerStep, type Detail, type Turn, walkFrom } from './walk.ts';

export const talkTables = {
  'where Halvo Qimo is in a visitor’s chat': `
  create table chatTalks (
    ticketId text primary key references tickets (id) on delete cascade,
    organizationId text not null references organizations on delete cascade,
    version integer,                          -- of the steps with which the chat began; 0: those for closed hours
    stepId text,                              -- whose answer is awaited; null once the steps are over
    owes text,                                -- the message that it still has to answer
    answers integer not null default 0,
    over integer not null default 0           -- a person goes on
  ) strict, without rowid;
  create index owedAnswers on chatTalks (ticketId) where owes is not null;`,
};

type Talk = {
  ticketId: string;
  organizationId: string;
  version: number | null;
  stepId: string | null;
  owes: string | null;
  answers: number;
  over: number;
};

/** Nobody of the team is there: whoever wrote is called back. */
const CLOSED_HOURS: LiveChatFlow = {
  version: 1,
  root: 'howreach',
  nodes: [
    {
      id: 'howreach',
      kind: 'collect',
      text: 'We are away right now. How can we reach you? A phone number or an email address is enough.',
      field: 'other',
      label: 'How to reach them',
      next: 'thankyou',
    },
    {
      id: 'thankyou',
      kind: 'end',
      text: 'Thank you. A person will get back to you.',
      outcome: 'person',
    },
  ],
};
const CLOSED_HOURS_VERSION = 0;

/** Part of the write in which a visitor begins a chat or writes. */
export function takeVisitorWords(words: VisitorWords): void {
  const { organizationId, ticketId, messageId, text, first } = words;
  const { assistant, isOpen } = liveChatOf(organizationId);
  if (!assistant.enabled || assistant.access !== 'ok') return;
  if (first) {
    const steps = isOpen || !assistant.afterHours ? newestFlow(organizationId) : closedHours;
    insert('chatTalks', { ticketId, organizationId, version: steps.version });
    if (steps.tree?.root) take(talkOf(ticketId), walkFrom(steps.tree, steps.tree.root));
    else owe(ticketId, messageId);
    return;
  }
  const talk = get<Talk>(sql`select * from chatTalks where ticketId = ${ticketId}`);
  if (!talk || talk.over || hasPersonAnswered(ticketId)) return;
  const flow = flowOfTalk(talk);
  const turn = flow && talk.stepId ? answerStep(flow, talk.stepId, text) : undefined;
  if (turn?.detail) noteDetail(ticketId, asAnswer(turn.detail));
  if (turn) take(talk, turn);
  else owe(ticketId, messageId);
}

const closedHours = { tree: CLOSED_HOURS, version: CLOSED_HOURS_VERSION };

const flowOfTalk = ({ organizationId, version }: Talk): LiveChatFlow | undefined => {
  if (version === CLOSED_HOURS_VERSION) return CLOSED_HOURS;
  return version === null ? undefined : flowOf(organizationId, version);
};

function talkOf(ticketId: string): Talk {
  const talk = get<Talk>(sql`select * from chatTalks where ticketId = ${ticketId}`);
  if (!talk) throw new Error('Halvo Qimo is not in this chat.');
  return talk;
}

function take(talk: Talk, { says, at, outcome }: Turn): void {
  const { ticketId, version } = talk;
  for (const saying of says) sayAsQimo(ticketId, saying);
  update('chatTalks', { stepId: at }, sql`ticketId = ${ticketId}`);
  if (outcome === 'person') pass(talk, version === CLOSED_HOURS_VERSION ? 'after_hours' : 'tree_end');
}

function pass(talk: Talk, reason: ChatHandOver['reason']): void {
  update('chatTalks', { over: true, stepId: null, owes: null }, sql`ticketId = ${talk.ticketId}`);
  passToTeam(talk, reason);
}

/** Part of the write in which somebody switches Halvo Qimo off: whoever is there, or still waits for an answer, gets a person. */
export function handChatsOver(organizationId: string, { enabled }: Readonly<AiSwitches>): void {
  if (enabled !== false) return;
  const talks = all<Talk>(
    sql`select chatTalks.* from chatTalks join tickets on tickets.id = ticketId
        where chatTalks.organizationId = ${organizationId} and not over and inboxView in ('needs_reply', 'waiting')
          and (owes is not null or visitorSeenAt > ${fromNow(-VISITOR_ONLINE_MS)})`,
  );
  for (const talk of talks) {
    if (hasPersonAnswered(talk.ticketId)) continue;
    sayAsQimo(talk.ticketId, { text: FAILED });
    pass(talk, 'qimo_failed');
  }
}

const LONGEST_NAME = 80;

/** Whatever they wrote is kept. It names the customer only where it can be a name or an address. */
function asAnswer({ field, ...detail }: Detail): Omit<Detail, 'field'> & { field: CollectedField } {
  const fits =
    (field === 'name' && detail.value.length <= LONGEST_NAME) ||
    (field === 'email' && applyRule(emailAddress, detail.value).ok);
  return { ...detail, field: fits ? field : 'other' };
}

/** The answer comes from the AI engine, which nothing written can wait for. */
function owe(ticketId: string, messageId: string): void {
  update('chatTalks', { owes: messageId }, sql`ticketId = ${ticketId}`);
  whenWritten(() => void answerOwed(ticketId));
}

/** What a server that stopped in between has not answered yet. */
export function answerAllOwed(): void {
  const talks = all<{ ticketId: string }>(sql`select ticketId from chatTalks where owes is not null`);
  for (const { ticketId } of talks) void answerOwed(ticketId);
}

const underway = new Map<string, Promise<void>>();

export const allAnswered = async (): Promise<void> => {
  await Promise.all(underway.values());
};

function answerOwed(ticketId: string): Promise<void> {
  const answering =
    underway.get(ticketId) ??
    onceThereIsRoom(() => answer(ticketId))
      // A visitor's chat never ends the server. It owes the answer until their next words, or the next start.
      .catch(console.error)
      .finally(() => underway.delete(ticketId));
  underway.set(ticketId, answering);
  return answering;
}

/** Whoever writes on while it thinks gets one answer to all of it. */
async function answer(ticketId: string): Promise<void> {
  const talk = get<Talk>(sql`select * from chatTalks where ticketId = ${ticketId} and owes is not null`);
  if (!talk) return;
  const reply = await think(talk);
  const isAnswered = write(() => {
    const now = get<Talk>(sql`select * from chatTalks where ticketId = ${ticketId} and owes is not null`);
    if (!now) return true;
    if (hasPersonAnswered(ticketId)) {
      update('chatTalks', { over: true, owes: null }, sql`ticketId = ${ticketId}`);
      return true;
    }
    if (now.owes !== talk.owes) return false;
    sayReply(now, reply);
    return true;
  });
  if (!isAnswered) await answer(ticketId);
}

function sayReply(talk: Talk, { text, handOver }: QimoReply): void {
  const { ticketId, stepId, answers } = talk;
  update('chatTalks', { owes: null, answers: answers + 1 }, sql`ticketId = ${ticketId}`);
  sayAsQimo(ticketId, { text });
  if (handOver) {
    pass(talk, handOver);
    return;
  }
  // They had a question of their own in the middle of the steps, which go on where they were.
  const flow = flowOfTalk(talk);
  if (flow && stepId) take(talk, walkFrom(flow, stepId));
}

/** A visitor who still asks after so many answers needs somebody else. */
const MOST_ANSWERS = 15;
const TOO_LONG = 'Let me pass you on to a person, who will answer here.';
const FAILED = 'I cannot answer right now. A person will, here in this chat.';

async function think({ organizationId, ticketId, answers }: Talk): Promise<QimoReply> {
  if (answers >= MOST_ANSWERS) return { text: TOO_LONG, handOver: 'too_long' };
  const { name, assistant } = liveChatOf(organizationId);
  try {
    return await answerVisitor({
      organizationId,
      company: name,
      lines: linesOf(ticketId),
      search: searchOfKnowledge(organizationId),
      prices: assistant.prices,
    });
  } catch {
    // The engine has said in the server's log what was wrong.
    return { text: FAILED, handOver: 'qimo_failed' };
  }
}

const MOST_LINES = 20;

function linesOf(ticketId: string): ChatLine[] {
  const newest = all<{ kind: 'in' | 'out'; text: string }>(
    sql`select kind, text from ticketMessages where ticketId = ${ticketId} and via = 'chat'
        order by rowKey desc limit ${MOST_LINES}`,
  );
  return newest
    .map(({ kind, text }): ChatLine => ({ from: kind === 'in' ? 'visitor' : 'company', text }))
    .toReversed();
}
