/**
 * Sibbo without an AI engine: it answers what its own buttons ask, from what it looks up like an engine would. Only the text of a reply is
 * made up, and says so.
 */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { ticketsIn } from '../looking-up.ts';
import { checkNumbers } from '../public/numbers.ts';
import { clientsByRules } from './clients.ts';
import { dictatedByRules } from './dictated.ts';
import { aboutFiles } from './files.ts';
import { answer, found, lookInto, type Wanted } from './plain-answers.ts';
import { plannedByRules } from './plans.ts';
import { sortedByRules } from './sorted.ts';
import { proposalsFor, readWishes, replyTo } from './ticket-changes.ts';

/**
 * These texts come back as typed words when pressed, so each must match a pattern in
 * `answerByRules`: the first by "waiting on me", the second by "my inbox". New wording here needs
 * a pattern that still catches it.
 */
const FOLLOW_UPS = ['What’s waiting on me?', 'Sum up my inbox'];

/**
 * Nothing is kept here between calls: after a lookup the same question comes in again with the
 * result in `input`, and has to reach the same branch to get its answer. A card to rewrite wins
 * over everything, then a fixed `ask`; free words are read only when neither decided.
 */
export function answerByRules(input: AgentEngineInput): object {
  const { ask, card, words } = input;
  if (card) return writtenAnew(card);
  if (ask === 'reply') return reply(input);
  if (ask === 'ideas') return ideas(input);
  if (ask === 'day') return sumOfDay(input);
  if (ask === 'numbers') return numbers(words);
  if (ask === 'sort') return sortedByRules(input);
  if (ask === 'dictate') return dictatedByRules(input);
  // One case and one kind of apostrophe, so that the patterns and the readers that get `said` need
  // only one spelling. `numbers` still gets the words as typed.
  const said = words.toLowerCase().replaceAll(/[’']/g, "'");
  if (/waiting on me|waiting for me/.test(said)) return waiting(input);
  if (/sum up my inbox|my inbox/.test(said)) return inbox(input);
  if (/\bpromised?\b/.test(said)) return promises(input);
  // "12 x 40" is a calculation also where nobody said so.
  if (/^[$€£]?\d/.test(said) && checkNumbers(words).length > 0) return numbers(words);
  // The first reader that returns something wins; undefined passes the words on. The order
  // therefore matters: "tell me about ..." is tried as a client before `changes` looks for wishes,
  // and `unknown` gets only what nobody took.
  for (const answerTo of [aboutFiles, clientsByRules, changes, plannedByRules]) {
    const found = answerTo(input, said);
    if (found) return found;
  }
  return unknown(input, said);
}

const tickets = (n: number) => (n === 1 ? '1 ticket' : `${n} tickets`);
const search = (view: 'mine' | 'needs_reply', limit: number): Wanted => ({
  tool: 'tickets.search',
  args: { view, words: null, clientId: null, limit },
});

/**
 * `found` gives undefined until the lookup was made, and another empty value when it was made but
 * brought no data. The first case needs its own `=== undefined` test: with a plain `!mine` there,
 * a refused lookup would be asked for again on each call.
 */
function waiting(input: AgentEngineInput): object {
  const mine = found(input, 'tickets.search');
  if (mine === undefined) return lookInto(search('mine', 25));
  if (!mine || mine.data.tickets.length === 0) return answer('Nothing is waiting on you. Enjoy it!');
  const { tickets: list, more } = mine.data;
  // `toSorted` works on a copy, so the result inside `input` keeps its order. If even the longest
  // wait is 0 days, the sentence about it is left out.
  const longest = list.toSorted((one, other) => other.waitingDays - one.waitingDays)[0];
  const since =
    longest && longest.waitingDays > 0
      ? ` #${longest.number} has waited longest: ${days(longest.waitingDays)}.`
      : '';
  // With `more` set, the length is only a lower bound: 25 listed tickets give "More than 25
  // tickets need". Without it, 1 gives "1 ticket needs" and 4 give "4 tickets need".
  const count = more
    ? `More than ${tickets(list.length)} need`
    : `${tickets(list.length)} need${list.length === 1 ? 's' : ''}`;
  return answer(`${count} a reply from you.${since}`, {
    cards: [mine.id],
    followUps: ['Sum up my inbox'],
  });
}

function promises(input: AgentEngineInput): object {
  const open = found(input, 'promises.open');
  if (open === undefined) {
    return lookInto({ tool: 'promises.open', args: { who: 'anyone', clientId: null, limit: 20 } });
  }
  // A lookup without data counts as an empty list here and gets the same sentence as no open
  // promises.
  const list = open?.data.promises ?? [];
  if (!open || list.length === 0) return answer('Nothing that was promised in your meetings is still open.');
  const late = list.filter(({ state }) => state === 'late').length;
  const count = list.length === 1 ? '1 promise is' : `${list.length} promises are`;
  return answer(`${count} still open${late > 0 ? `, ${late} of them late` : ''}.`, { cards: [open.id] });
}

const days = (n: number) => (n === 1 ? '1 day' : `${n} days`);

function inbox(input: AgentEngineInput): object {
  const overview = found(input, 'inbox.overview');
  // Both lookups are asked for in one go, but only the overview decides what is said. The tickets
  // just add a card, so the text also stands when they are absent or empty.
  if (overview === undefined)
    return lookInto({ tool: 'inbox.overview', args: {} }, search('needs_reply', 10));
  if (!overview) return answer('You don’t have access to the inbox.', { mood: 'unsure' });
  // `waiting` gets another name because it would otherwise hide the function `waiting` in here.
  const {
    needsReply,
    mine,
    unassigned,
    waiting: onCustomers,
    drafts,
    newSinceYesterday,
  } = overview.data.counts;
  const latest = found(input, 'tickets.search');
  // Parts that do not apply become `false` and are filtered out before joining. With 3 to reply
  // to, 2 of them mine, 1 unassigned, 1 draft and the rest 0: "3 tickets need a reply: 2 with you,
  // 1 with nobody. 1 reply draft is ready to check."
  const lines = [
    needsReply === 0
      ? 'No ticket needs a reply.'
      : `${tickets(needsReply)} need${needsReply === 1 ? 's' : ''} a reply: ${mine} with you, ${unassigned} with nobody.`,
    onCustomers > 0 && `${tickets(onCustomers)} wait${onCustomers === 1 ? 's' : ''} for customers.`,
    drafts > 0 &&
      (drafts === 1 ? '1 reply draft is ready to check.' : `${drafts} reply drafts are ready to check.`),
    newSinceYesterday > 0 && `${newSinceYesterday} came in since yesterday.`,
  ];
  return answer(lines.filter(Boolean).join(' '), {
    cards: latest && latest.data.tickets.length > 0 ? [latest.id] : [],
    followUps: ['What’s waiting on me?'],
  });
}

function ideas(input: AgentEngineInput): object {
  const day = found(input, 'my_day');
  if (day === undefined) return lookInto({ tool: 'my_day', args: {} });
  // The order of the day's items is kept, so the first three are the ideas shown.
  const found3 = (day?.data.items ?? []).slice(0, 3).map((item) => {
    const { kind, number, subject, waitingDays, count, title } = item;
    if (kind === 'overdue') {
      return {
        title: 'Remind those who are late',
        detail: count === 1 ? '1 client has not paid in time.' : `${count} clients have not paid in time.`,
      };
    }
    if (kind === 'task') return { title: title ?? '', detail: 'It is your task in Halvo CRM, and due.' };
    if (kind === 'appointment') return { title: `Be ready for “${title}”`, detail: 'It is today.' };
    if (kind === 'sort') {
      return {
        title: 'Sort the new tickets',
        detail: `${tickets(count ?? 0)} ${count === 1 ? 'is' : 'are'} with nobody yet.`,
      };
    }
    if (kind === 'reminder')
      return { title: `Look at #${number}`, detail: `You wanted to be reminded of “${subject}”.` };
    // Each kind not handled above ends here as a ticket to answer. Zero and missing `waitingDays`
    // both read as "It came in today."
    const since = waitingDays ? `It has waited ${days(waitingDays)}.` : 'It came in today.';
    return { title: `Answer #${number}`, detail: `“${subject}”. ${since}` };
  });
  return found3.length > 0
    ? answer('', { mood: 'idea', ideas: found3 })
    : answer('Nothing waits for you. A good moment for a break, or for what you always put off.');
}

/**
 * Needs no lookup, since the counts come with the input; without them the answer is empty. It asks
 * for `day` alone, so a caller does not have to build a whole engine input.
 */
export function sumOfDay({ day }: Pick<AgentEngineInput, 'day'>): object {
  if (!day) return answer('');
  const { ticketsAnsweredToday, ticketsOpen, callsToday, unreadChats, mentionsToday } = day;
  const lines = [
    ticketsAnsweredToday === 0
      ? 'You have answered no ticket today.'
      : `You answered ${tickets(ticketsAnsweredToday)} today.`,
    callsToday > 0 && (callsToday === 1 ? 'You had 1 call.' : `You had ${callsToday} calls.`),
    ticketsOpen === 0
      ? 'None is left for you.'
      : `${tickets(ticketsOpen)} still need${ticketsOpen === 1 ? 's' : ''} a reply.`,
    unreadChats > 0 && (unreadChats === 1 ? '1 chat is unread.' : `${unreadChats} chats are unread.`),
    mentionsToday > 0 &&
      (mentionsToday === 1 ? 'You were mentioned once.' : `You were mentioned ${mentionsToday} times.`),
  ];
  return answer(lines.filter(Boolean).join(' '), { followUps: FOLLOW_UPS });
}

export function numbers(words: string): object {
  const checked = checkNumbers(words);
  if (checked.length === 0) {
    return answer('I found no calculation in there. Write it like 12 x 40 = 480.', { mood: 'unsure' });
  }
  // An entry counts as wrong only where `ok` is false. If none is wrong, "All of it is right."
  // needs at least one entry with `told`; otherwise the results are only presented.
  const wrong = checked.filter(({ ok }) => !ok).length;
  const right = checked.some(({ told }) => told) ? 'All of it is right.' : 'This is what it comes to.';
  const text =
    wrong === 0 ? right : wrong === 1 ? 'One is not quite right.' : `${wrong} are not quite right.`;
  return answer(text, { mood: 'numbers', numbers: checked });
}

function reply(input: AgentEngineInput): object {
  // Unlike the other branches, this one never asks for the lookup: `ticket.read` has to be in the
  // input already. Not looked up and refused therefore end in the same answer.
  const read = found(input, 'ticket.read');
  if (!read) return answer('I can’t read that ticket.', { mood: 'unsure' });
  const { ticket } = read.data;
  return answer('', {
    invented: true,
    proposals: [
      {
        kind: 'ticket.reply',
        payload: { ticketId: ticket.id, body: replyTo(ticket, input.words), then: 'waiting' },
      },
    ],
  });
}

/** The first half of what it said. */
function writtenAnew({ kind, payload }: NonNullable<AgentEngineInput['card']>): object {
  if (!('body' in payload)) return answer('I can’t write that anew.', { mood: 'unsure' });
  // The first paragraph is taken for the greeting and kept whole. "Hi Ann,", a blank line and
  // "One. Two. Three." leave three sentences, of which the first two stay (3 / 2 rounded up),
  // below the same greeting.
  const [greeting = '', ...rest] = payload.body.split(/\n{2,}/);
  // With a single paragraph there is no greeting to spare, so that paragraph itself is halved.
  // Several paragraphs after the greeting become one.
  const text = rest.length > 0 ? rest.join(' ') : greeting;
  // Each piece keeps its end marks and the space behind it, which is why the pieces are joined
  // with nothing in between. Where nothing matches, as with an empty text, the whole text counts
  // as one sentence.
  const sentences = text.match(/[^.!?]+(?:[.!?]+|$)\s*/g) ?? [text];
  const half = sentences
    .slice(0, Math.ceil(sentences.length / 2))
    .join('')
    .trim();
  const body = rest.length > 0 ? `${greeting}\n\n${half}` : half;
  return answer('', { proposals: [{ kind, payload: { ...payload, body } }] });
}

/** What the words want done with tickets. Nothing where they are about something else. */
function changes(input: AgentEngineInput): object | undefined {
  const wishes = readWishes(input);
  if (wishes.length === 0) return undefined;
  const results = input.rounds.flatMap(({ lookups }) => lookups);
  // One lookup for each wish, in the order of the wishes. The pairing below by `place` relies on
  // that order, and on `readWishes` giving the same list again in the next call.
  if (results.length === 0) return lookInto(...wishes.map(({ look }) => look));
  const proposals = wishes.flatMap((wish, place) => {
    const meant = ticketsIn(results[place]).filter(wish.isMeant);
    return meant.length > 0 ? proposalsFor(wish, meant, input) : [];
  });
  // A reply wish without words of its own gets a made-up text, and one such step marks the whole
  // answer.
  const invented = wishes.some(({ steps }) =>
    steps.some(({ action, words }) => action === 'reply' && !words),
  );
  const most = limits.proposals;
  // Not every kind of result has `more`, so it is checked for before it is read.
  const isMore = results.some(({ result }) => result.ok && 'more' in result.data && result.data.more);
  // Too many proposals is said before too many tickets. The full list still goes to `answer`;
  // nothing is cut here.
  const text =
    proposals.length > most
      ? `These are the first ${most} of ${proposals.length}.`
      : isMore
        ? 'There are more tickets like that. These are the latest.'
        : '';
  return proposals.length > 0
    ? answer(text, { proposals, invented })
    : answer('I found no open ticket like that.', { mood: 'unsure', followUps: FOLLOW_UPS });
}

/** Words that somebody typed may stand in a ticket. */
function unknown(input: AgentEngineInput, said: string): object {
  const results = found(input, 'tickets.search');
  // Searches once at most, and only for 3 to 120 characters. Shorter or longer words, and a search
  // that found nothing, end in the list of what can be done.
  if (results === undefined && said.length > 2 && said.length <= 120) {
    return lookInto({
      tool: 'tickets.search',
      args: { view: 'all', words: said, clientId: null, limit: 10 },
    });
  }
  if (results && results.data.tickets.length > 0) {
    return answer('Without an AI engine I only look for your words. These tickets have them.', {
      cards: [results.id],
      followUps: FOLLOW_UPS,
    });
  }
  return answer('I can’t answer that without an AI engine. What I can do:', {
    mood: 'unsure',
    followUps: FOLLOW_UPS,
  });
}
