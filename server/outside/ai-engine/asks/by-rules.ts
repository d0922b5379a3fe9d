/**
 * Without an AI engine, plain rules read what somebody says in English. A sentence counts only when every word of it is
 * understood: whoever misses the last three of "everything done except Acme" closes Acme's too.
 */
import { folded } from '#server/core/word-parts.ts';
import { ALL_TICKETS, type AskRecord, NOT_UNDERSTOOD } from '#server/domains/ai/public/ask-record.ts';
import { nameFinder, namesIn, withName } from '#server/domains/people/public/called.ts';
import type { AskMatchRequest, AskStepRequest } from '#shared/rules/qimo-asks.ts';
import type { AskAction, AskKind } from '#shared/vocabulary/qimo-asks.ts';
import { PRIORITIES } from '#shared/vocabulary/tickets.ts';
import { wordKey } from '#shared/words.ts';
import { saidTimes } from '../said-times.ts';
import { inEnglish } from './in-english.ts';

/** `until` is the person's own clock time. */
type Step = AskStepRequest;
/**
 * `previous` keeps the match within the tickets the talk is about or that were picked. It combines
 * with the other filters.
 */
type Match = AskMatchRequest & { previous: boolean };
/** Without a label, it is put into words for whoever asked. */
type Option = { label: string; steps: Step[]; match: Match };
/**
 * "help" comes without options, "do" and "answer" with exactly one, "choose" with one to six.
 */
type Plan = { kind: AskKind; say: string; options: Option[] };

/**
 * Where every reading starts: no filter is set. `isFree` compares with it too, so a field that
 * differs from this one counts as taken.
 */
const ALL: Match = { ...ALL_TICKETS, previous: false };
/**
 * Spread first into each step, so that every field is there and stays null unless the step sets
 * it.
 */
const NO_STEP = { assigneeId: null, categoryId: null, priority: null, until: null, words: null };

/** In English, and what people ask most in German and Arabic. */
export const answerAskByRules = (record: AskRecord): Plan =>
  planByRules({ ...record, instruction: inEnglish(record.instruction)?.words ?? record.instruction });

/**
 * Reads the sentence as it stands, and looks for a name that several people share only when that
 * ends in help. The sentence is then read again with each person's full name in its place: "close
 * all tickets with Tom" becomes one reading for Tom Hill and one for Tom Grey. A reading that
 * fails adds no option.
 */
export function planByRules(record: AskRecord): Plan {
  const plan = readPlan(record);
  if (plan.kind !== 'help') return plan;
  const { instruction, people } = record;
  const shared = namesIn(instruction, finderOf(people)).find((name) => name.people.length > 1);
  if (!shared) return plan;
  const options = shared.people.flatMap(
    ({ name }) => readPlan({ ...record, instruction: withName(instruction, shared, name) }).options,
  );
  // Even a single option that is left becomes a question, because the name that was said fits more
  // than one person.
  return options.length > 0 ? chosenFrom(options) : plan;
}

/** Of a larger family, the whole name finds the others. */
const MOST_OPTIONS = 6;
const chosenFrom = (options: Option[]): Plan => ({
  kind: 'choose',
  say: 'Whom do you mean?',
  options: options.slice(0, MOST_OPTIONS),
});

/**
 * Tries tidying up, counting, showing and changing, in this order. A sentence falls through when
 * its ticket words cannot all be read: "give my urgent tickets to Ben" first looks like a wish to
 * see tickets, fails there on "to Ben", and is then read as a change.
 */
function readPlan(record: AskRecord): Plan {
  const said = plainWords(record.instruction);
  // Anchored at both ends: "clean up my inbox" fits, while "clean my inbox of spam" goes on to the
  // rules below.
  if (
    /^(?:sort|tidy|clean|clear)(?: (?:out|up))?(?: (?:my|the|our) (?:inbox|tickets|emails))(?: (?:out|up))?$/i.test(
      said,
    )
  ) {
    return { kind: 'sort', say: '', options: GROUPS };
  }
  const asked = /^how many (.+)$/i.exec(said)?.[1];
  if (asked) {
    const match = readTickets(asked, record);
    // Nothing is counted here. The match goes along, and `{count}` keeps the place of the number.
    if (match) return { kind: 'answer', say: '{count}', options: [found(match)] };
  }
  const shown = /^(?:show|find|list|get|give|open|which|what)(?: me)?(?: what| which)? (.+)$/i.exec(
    said,
  )?.[1];
  // "Only those from this week" narrows earlier tickets, so without any it is not read this way.
  // `previous` is set below even if the words never say "them".
  const only = record.previous.length > 0 ? /^(?:only|just) (.+)$/i.exec(said)?.[1] : undefined;
  const wanted = shown ?? only;
  const match = wanted === undefined ? null : readTickets(wanted, record);
  if (match) {
    return { kind: 'do', say: '', options: [found(only ? { ...match, previous: true } : match)] };
  }
  const options = readChanges(said, record);
  if (options.length === 0) return { kind: 'help', say: NOT_UNDERSTOOD, options: [] };
  // Several options come from a name that fits more than one, and choosing for the person would be
  // a guess.
  return options.length === 1 ? { kind: 'do', say: '', options } : chosenFrom(options);
}

const found = (match: Match): Option => ({ label: '', steps: [], match });

/**
 * Offered whatever the record holds; no ticket is looked at to see whether a group is empty.
 */
const GROUPS: Option[] = [
  {
    label: wordKey('Automatic emails, older than 3 days'),
    steps: [{ ...NO_STEP, action: 'done' }],
    match: { ...ALL, view: 'automatic', olderThanDays: 3 },
  },
  {
    label: wordKey('Nobody has written for 30 days'),
    steps: [{ ...NO_STEP, action: 'done' }],
    match: { ...ALL, view: 'waiting', olderThanDays: 30 },
  },
];

/** Without what is only polite. */
export const plainWords = (instruction: string): string =>
  instruction
    .replace(/\s+/g, ' ')
    .trim()
    .replace(
      /^(?:(?:hey|hi|hello|ok|okay|now|please|kindly|halvo|qimo|sibbo|can you|could you|would you|i want(?: you)? to|i would like(?: you)? to|i’d like(?: you)? to|i'd like(?: you)? to|let’s|let's)[ ,]+)+/i,
      '',
    )
    .replace(/(?:[ ,]+(?:please|thanks|thank you|for me|now|instead))+[.!]*$/i, '')
    .replace(/[.!?]+$/, '');

/* The steps. */

type Person = AskRecord['people'][number];
/** `isFollowing`: what came before has said which tickets are meant. */
type Context = AskRecord & { isFollowing?: boolean };
/** Several where a first name is not enough. */
type Read = { steps: Step[]; match: Match };

/**
 * The group `them` holds the words for the tickets, which `readStep` reads itself. `read` turns
 * the other groups into one partial step for each possible meaning; an empty list says that this
 * pattern does not fit after all.
 */
type StepPattern = {
  pattern: RegExp;
  read: (groups: Record<string, string>, record: AskRecord) => Partial<Step>[];
};
/**
 * The one empty object matters: it means a step with nothing to fill in, while an empty list would
 * mean not understood.
 */
const plain = (action: AskAction, pattern: RegExp): [AskAction, StepPattern] => [
  action,
  { pattern, read: () => [{}] },
];

/**
 * The order counts, as the first pattern whose tickets and step can both be read wins. "Move them
 * to done" has to meet `done` before `category`, which would look for a category of that name.
 * Every pattern must demand at least one character for `them`, because empty ticket words are read
 * as all tickets.
 */
const STEPS: readonly [AskAction, StepPattern][] = [
  plain(
    'done',
    /^(?:mark|set|move|put|tick) (?<them>.+?) (?:as |to |off as |off |in |into )?(?:done|finished|completed?|closed|resolved|solved)$/i,
  ),
  plain('done', /^(?:close|finish|complete|resolve|archive) (?<them>.+)$/i),
  plain(
    'needs_reply',
    /^(?:mark|set|move|put|bring) (?<them>.+?) (?:as |back )?(?:to |in |into )?needs? (?:a )?reply$/i,
  ),
  plain('needs_reply', /^re-?open (?<them>.+)$/i),
  plain(
    'waiting',
    /^(?:mark|set|move|put) (?<them>.+?) (?:as |to |on |in |into )?(?:waiting|hold)(?: on the customer)?$/i,
  ),
  plain('spam', /^(?:mark|move|report|put) (?<them>.+?) (?:as |to |in |into )?(?:spam|junk)$/i),
  plain('delete', /^(?:delete|trash|bin|throw away) (?<them>.+)$/i),
  plain('unassign', /^unassign (?<them>.+)$/i),
  plain('unassign', /^take (?<them>.+?) off (?:whoever has (?:them|it)|everyone|everybody)$/i),
  [
    'priority',
    {
      pattern:
        /^(?:set|make|mark|change|put) (?<them>.+?) (?:as |to )?(?:an? )?(?<level>low|normal|high|urgent)(?:[ -]priority)?$/i,
      read: ({ level = '' }) => [{ priority: PRIORITIES.find((one) => one === level.toLowerCase()) ?? null }],
    },
  ],
  [
    'category',
    {
      pattern:
        /^(?:file|put|move|sort|tag|label|categori[sz]e) (?<them>.+?) (?:under|in|into|to|as|with) (?:the )?(?:category )?(?<name>.+?)(?: category)?$/i,
      // A name that is no category gives no step, so the sentence is tried on the later patterns
      // and otherwise ends in help.
      read: ({ name = '' }, { categories }) =>
        categories.filter((category) => isCalled(category, name)).map(({ id }) => ({ categoryId: id })),
    },
  ],
  [
    'assign',
    {
      pattern: /^(?:give|assign|hand|pass) (?<them>.+) (?:over )?to (?<who>.+)$/i,
      // `them` takes as much as it can, so the last "to" divides the sentence: "give everything to
      // answer to Ben" gives Ben "everything to answer".
      read: ({ who = '' }, record) => peopleCalled(who, record).map(({ id }) => ({ assigneeId: id })),
    },
  ],
  [
    'assign',
    {
      pattern:
        /^(?:give|assign|hand|pass) (?<who>\S+(?: \S+){0,3}?) (?<them>(?:(?:the|all|my|every|everything|these|those|this|tickets?)\b|#?\d).*)$/i,
      // Without a "to", the person ends where a word for tickets begins: in "assign Tom Hill all
      // unassigned tickets", `who` grows from "Tom" to "Tom Hill" because "Hill" cannot begin the
      // tickets and "all" can.
      read: ({ who = '' }, record) => peopleCalled(who, record).map(({ id }) => ({ assigneeId: id })),
    },
  ],
  [
    'assign',
    {
      pattern: /^let (?<who>.+?) (?:take|have|handle|answer) (?<them>.+)$/i,
      read: ({ who = '' }, record) => peopleCalled(who, record).map(({ id }) => ({ assigneeId: id })),
    },
  ],
  [
    'snooze',
    {
      pattern: /^(?:snooze|postpone|put off) (?<them>.+?) (?:until|till|til|to|for) (?<when>.+)$/i,
      // The list is empty unless all of `when` is one moment still to come, so a half-understood
      // time never snoozes anything.
      read: ({ when = '' }, record) => timesIn(when, record),
    },
  ],
  [
    'remind',
    {
      pattern:
        /^remind me (?:about|of) (?<them>.+?) (?<when>(?:on|at|in|today|tonight|tomorrow|next|this|mon|tue|wed|thu|fri|sat|sun).*)$/i,
      // `them` stops before the first word that can begin a time: "#1042 tomorrow at 3pm" is split
      // before "tomorrow".
      read: ({ when = '' }, record) => timesIn(when, record),
    },
  ],
  [
    'remind',
    {
      pattern: /^remind me (?<when>.+?) (?:about|of) (?<them>.+)$/i,
      read: ({ when = '' }, record) => timesIn(when, record),
    },
  ],
  [
    'reply',
    {
      pattern:
        /^(?:reply to|answer|respond to|write back to|write to|tell|draft (?:a )?repl(?:y|ies) (?:to|for)|write (?:a )?repl(?:y|ies) (?:to|for)) (?<them>.+?)(?:(?:,? that(?! (?:needs?|waits?|is|are|was|were|has|have|nobody)\b)| saying(?: that)?|:) (?<words>.+))?$/i,
      // "That" begins the message unless a word like "is" or "needs" follows: "reply to everyone
      // that is waiting" says which tickets, and leaves `words` null. Longer messages are cut at
      // 300 characters.
      read: ({ words }) => [{ words: words?.slice(0, 300) ?? null }],
    },
  ],
];

/** Every reading of the words; several where a name is more than one person's. */
function readChanges(said: string, record: Context): Option[] {
  // "Mark done" is about what the talk is about.
  const readings = [said, ...(record.previous.length > 0 ? [withThem(said)] : [])].flatMap((words) =>
    readingsOf(words, record),
  );
  // The sentence as it was said comes before the one with "them" put in, so the addition counts
  // only where the plain words give nothing.
  const read = readings.find((one) => one.length > 0) ?? [];
  return read.map((one) => ({ label: '', ...one }));
}

/**
 * One step for the whole sentence beats any split, which keeps an "and" inside a reply's text in
 * place. Otherwise each joint is tried: the part before must be a single step, and the part after
 * is read by this same function. "Mark them done and give to Ben" yields `done`, then `assign`.
 */
function readingsOf(said: string, record: Context): Read[][] {
  const whole = readStep(said, record);
  if (whole.length > 0) return [whole];
  const parts = [...said.matchAll(/,? (?:and then|and|then) |, /g)];
  return parts.map(({ index, 0: joint }) => {
    const first = readStep(said.slice(0, index), record);
    const rest = said.slice(index + joint.length);
    return first.flatMap((one) => {
      // `isFollowing` lets "them" be read even without earlier tickets, since the first part has
      // just named them.
      const next = readingsOf(withThem(rest), { ...record, isFollowing: true })[0] ?? [];
      // What follows is about the same tickets, or it would be another wish.
      const further = next.filter(
        ({ match, steps }) => isThem(match) && steps.length + one.steps.length <= 3,
      );
      // The first step's match holds for the whole chain; the later ones only pointed back to it.
      return further.map(({ steps }) => ({ steps: [...one.steps, ...steps], match: one.match }));
    });
  });
}

/**
 * Comparing as text relies on the order of the keys, which stays that of `ALL` because changes are
 * only spread over it.
 */
const isThem = (match: Match) => JSON.stringify(match) === JSON.stringify({ ...ALL, previous: true });

/** "and file under Billing" means them, and so does "reply that it is done". */
const withThem = (said: string): string => {
  // Only the words before the message are searched for a pronoun, so "reply that it is done" still
  // becomes "reply to them that it is done".
  const [about = ''] = said.split(/ that | saying |: /i, 1);
  if (/\b(?:them|it|these|those|him|her)\b/i.test(about)) return said;
  // The last replacement skips the verbs handled by the first two, or "them" would go in twice.
  // "File under Billing" becomes "file them under Billing", and "remind me tomorrow" becomes
  // "remind me about them tomorrow".
  return said
    .replace(/^remind me\b/i, '$& about them')
    .replace(/^(reply|respond|draft a reply|write a reply)(?: to)?\b/i, '$1 to them')
    .replace(/^(?!remind|reply|respond|draft|write)\w+/i, '$& them');
};

/**
 * Goes on to the next pattern when either the tickets or the step cannot be read. Several results
 * differ only in their step, such as one for each Tom, and share one match.
 */
function readStep(said: string, record: Context): Read[] {
  for (const [action, { pattern, read }] of STEPS) {
    const groups = pattern.exec(said)?.groups;
    const match = groups && readTickets(groups.them ?? '', record);
    if (!match) continue;
    const steps = read(groups, record);
    if (steps.length > 0) {
      return steps.map((step) => ({ steps: [{ ...NO_STEP, action, ...step }], match }));
    }
  }
  return [];
}

/**
 * Accepts the words only if they hold exactly one time and nothing else. At 18:40 on Friday
 * 2027-01-01, "tomorrow" gives 2027-01-02T09:00 and "tomorrow at 3pm" gives 2027-01-02T15:00.
 */
function timesIn(said: string, { clock }: AskRecord): Partial<Step>[] {
  // Alone, a number could be anything.
  const words = said.replace(/^(?=\d{1,2}$)/, 'at ');
  const [time, ...more] = saidTimes(words, clock);
  // A leading "on" or "at" is taken off both sides, so it does not matter whether the found text
  // includes it. Any other word left over makes the lengths differ.
  const isWhole = time && withoutAt(time.text).length === withoutAt(words).length;
  if (!isWhole || more.length > 0 || time.minutes !== null) return [];
  const isHour = time.hasHour || /night|evening|afternoon/i.test(words);
  // A day without an hour or a part of the day means nine in the morning.
  const moment = isHour ? time.clock : `${time.clock.slice(0, 10)}T09:00`;
  // Both are written from year to minute, so comparing them as text compares the times. A moment
  // equal to the clock is refused as well.
  return moment > clock ? [{ until: moment }] : [];
}

const withoutAt = (words: string) => words.replace(/^(?:on|at) /i, '');

/* Which tickets. */

type Reader = readonly [RegExp, (match: Match, found: RegExpExecArray, record: Context) => Match | null];

/**
 * Makes a reader that fills fields which are still free, and fails otherwise. In "my unassigned
 * tickets", "my" has already set the assignee, so "unassigned" cannot. Saying the same filter
 * twice fails too.
 */
const set =
  (change: Partial<Match>) =>
  (match: Match): Match | null =>
    // Two views, or two people, are more than one match can say.
    Object.keys(change).every((key) => isFree(match, key as keyof Match)) ? { ...match, ...change } : null;
const isFree = (match: Match, key: keyof Match) => match[key] === ALL[key];

/** Whatever a name is made of, it is none of these. */
const NO_NAME =
  /^(?:a|about|all|and|any|apart|are|as|at|be|besides|both|but|by|can|did|do|done|each|either|every|except|excluding|few|for|from|has|have|he|how|i|if|in|is|it|its|last|me|month|months|most|my|neither|never|newer|no|none|nor|not|of|older|on|only|or|other|others|our|past|she|since|some|than|that|the|their|them|these|they|this|those|till|to|today|tomorrow|until|us|was|we|week|weeks|were|when|where|which|while|who|whom|whose|why|will|with|without|year|years|yesterday|you|your|unless|day|days|open|unread|read|new|old|latest|newest|oldest|first|before|after|between|during|minus|plus|instead|sent|received|written|monday|tuesday|wednesday|thursday|friday|saturday|sunday|ticket|tickets|email|emails|mail|mails|message|messages)$/i;
const MOST_NAME_WORDS = 5;
const DAYS_OF = { day: 1, week: 7, month: 30, year: 365 };

/**
 * Null, which makes the reading fail, for anything outside 1 to 3650 days: 2 weeks are 14, while
 * 11 years would be 4015. A missing count or an unknown unit ends up null as well.
 */
const daysIn = (count = '', unit = ''): number | null => {
  const days = Number(count) * DAYS_OF[unit.toLowerCase() as keyof typeof DAYS_OF];
  return days >= 1 && days <= 3650 ? days : null;
};

/**
 * Each pattern takes whole words from the start of what is left, and the first one drops words
 * that narrow nothing. Earlier readers are preferred: "needs my reply" stands before the general
 * "needs reply", which fits the same words but would lose the "my".
 */
const READERS: readonly Reader[] = [
  [
    /^(?:all|every|everything|everyone|everybody|each|any|anything|the|a|an|of|tickets?|e-?mails?|mails?|messages?|requests?|conversations?|ones?|that|which|are|is|still|it’s|i have|we have|there are)(?= |$)/i,
    (match) => match,
  ],
  [
    /^(?:them|it|these|those|this|both|him|her|the customers?)(?= |$)/i,
    (match, _, { previous, isFollowing }) =>
      previous.length > 0 || isFollowing ? set({ previous: true })(match) : null,
  ],
  [/^needs? my reply(?= |$)/i, set({ view: 'needs_reply', assignee: 'me' })],
  [
    /^(?:needs? (?:a |my |our |your )?reply|needing (?:a )?reply|unanswered|to answer|in (?:my|the|our) inbox)(?= |$)/i,
    set({ view: 'needs_reply' }),
  ],
  [/^waiting(?: (?:on|for) (?:the )?customers?)?(?= |$)/i, set({ view: 'waiting' })],
  [/^(?:done|closed|finished)(?= |$)/i, set({ view: 'done' })],
  [/^automatic(?= |$)/i, set({ view: 'automatic' })],
  [/^(?:spam|junk)(?= |$)/i, set({ view: 'spam' })],
  [/^snoozed(?= |$)/i, set({ view: 'snoozed' })],
  [/^with (?:a |reply )?drafts?(?= |$)/i, set({ view: 'drafts' })],
  [/^(?:(?:assigned to|given to|with) me|my|mine)(?= |$)/i, set({ assignee: 'me' })],
  [
    /^(?:unassigned|with nobody|(?:that )?nobody has|not given to any(?:one|body)|without (?:an owner|anyone|anybody))(?= |$)/i,
    set({ assignee: 'none' }),
  ],
  [
    /^(low|normal|high|urgent)(?:[ -]priority)?(?= |$)/i,
    (match, [, level = '']) =>
      set({ priority: PRIORITIES.find((one) => one === level.toLowerCase()) ?? null })(match),
  ],
  [
    /^older than (\d{1,4}) (day|week|month|year)s?(?= |$)/i,
    (match, [, count, unit]) => {
      const olderThanDays = daysIn(count, unit);
      return olderThanDays === null ? null : set({ olderThanDays })(match);
    },
  ],
  [
    /^(?:from|of|in|within) the (?:last|past) (\d{1,4}) (day|week|month|year)s?(?= |$)/i,
    (match, [, count, unit]) => {
      const newerThanDays = daysIn(count, unit);
      return newerThanDays === null ? null : set({ newerThanDays })(match);
    },
  ],
  [/^(?:from |since |of )?today(?=’s|'s| |$)(?:’s|'s)?/i, set({ newerThanDays: 1 })],
  [/^since yesterday(?= |$)/i, set({ newerThanDays: 2 })],
  [
    /^(?:from |of |in )?this week(?= |$)/i,
    (match, _, { weekday }) =>
      set({
        newerThanDays:
          'Monday Tuesday Wednesday Thursday Friday Saturday Sunday'.split(' ').indexOf(weekday) + 1,
      })(match),
  ],
  [/^(?:number )?#?(\d{1,9})(?= |$)/i, (match, [, number = '']) => set({ words: `#${number}` })(match)],
  [
    /^(?:(?:from|by|about|with|saying|called) )?["“”]([^"“”]{1,120})["“”](?= |$)/i,
    (match, [, words = '']) => set({ words })(match),
  ],
];

/** Null where a word is left over. */
function readTickets(said: string, record: Context): Match | null {
  // Each call gets a budget of its own. Where tickets are picked, `previous` is added after the
  // reading, so that even "everything" stays within them.
  const match = readOn(said.trim(), ALL, record, { left: 5000 });
  return match && record.picked ? { ...match, previous: true } : match;
}

/** `budget`: whoever writes for ever gets no answer for ever. */
function readOn(said: string, match: Match, record: Context, budget: { left: number }): Match | null {
  // Every word has been used, so the match is complete.
  if (said === '') return match;
  // All branches share the one object, so it limits the tries of the whole reading and not just
  // its depth.
  budget.left -= 1;
  if (budget.left < 0) return null;
  // A reader that fits is not final: if the rest cannot be read after it, the next one gets its
  // turn, and names come last.
  for (const [pattern, change] of READERS) {
    const found = pattern.exec(said);
    const next = found && change(match, found, record);
    const whole = next && readOn(said.slice(found[0].length).trimStart(), next, record, budget);
    if (whole) return whole;
  }
  return readNames(said, match, record, budget);
}

/**
 * A category needs no word before it, as in "billing emails"; a mailbox, a person or words to
 * search for do. The order decides where several fit: with a mailbox called Office, "from Office"
 * means that mailbox before it means a search for the word.
 */
function readNames(said: string, match: Match, record: Context, budget: { left: number }): Match | null {
  const words = said.split(' ');
  const [first = ''] = words;
  const isSender = /^(?:from|by|about|regarding|mentioning)$/i.test(first);
  const isPlace = /^(?:with|for|in|to|under|from|of)$/i.test(first);
  const start = isSender || isPlace ? 1 : 0;
  // Tries one to six words, the shortest name first. In "from Tom Hill older than 2 weeks", "Tom"
  // fails because "Hill" is left over, and then "Tom Hill" works.
  for (let end = start + 1; end <= Math.min(words.length, start + MOST_NAME_WORDS + 1); end += 1) {
    const name = words.slice(start, end).join(' ');
    const rest = words.slice(end).join(' ');
    const changes = [
      ...record.categories.filter((one) => isCalled(one, name)).map(({ id }) => ({ categoryId: id })),
      ...record.mailboxes
        .filter((one) => isPlace && isCalled(one, name))
        .map(({ id }) => ({ mailboxId: id })),
      ...(/^(?:with|for|of)$/i.test(first) ? onlyOneCalled(name, record) : []).map(({ id }) => ({
        assignee: id,
      })),
      ...(isSender && isName(name) ? [{ words: withoutArticle(name) }] : []),
    ];
    for (const change of changes) {
      const next = set(change)(match);
      const whole = next && readOn(rest, next, record, budget);
      if (whole) return whole;
    }
  }
  return null;
}

const withoutArticle = (name: string) => name.replace(/^the /i, '');

/**
 * The article goes first, since "the" is itself one of the words that no name may hold. Refusing
 * those words keeps "from Lakeside except Acme" from becoming a search for all three.
 */
const isName = (text: string): boolean =>
  withoutArticle(text)
    .split(' ')
    .every((word) => /^[\p{L}\p{N}][\p{L}\p{N}\p{M}&.@’'_-]*$/u.test(word) && !NO_NAME.test(word));

/**
 * The whole name has to be said; a part of it is not enough.
 */
const isCalled = ({ name }: { name: string }, said: string) => folded(name) === folded(said);

/** A sentence is read in many ways, and each looks for names. */
const finders = new WeakMap<readonly Person[], (said: string) => Person[]>();

/**
 * "Me" is whoever asks, and is never looked up as a name. The result can be empty or hold several
 * people, which callers must handle.
 */
function peopleCalled(said: string, { people, me }: AskRecord): Person[] {
  if (/^(?:me|myself)$/i.test(said)) return people.filter(({ id }) => id === me.id);
  return finderOf(people)(said);
}

/** Nobody's tickets are taken for those of somebody else. */
function onlyOneCalled(said: string, record: AskRecord): Person[] {
  const people = peopleCalled(said, record);
  // Several people count as none here. The reading then fails, and `planByRules` can turn the
  // shared name into a question.
  return people.length === 1 ? people : [];
}

/**
 * Kept for the list itself, not for what it holds: a list changed in place would still get its old
 * finder. Copies of the record share their `people`, so repeated readings reuse one finder.
 */
function finderOf(people: readonly Person[]): (said: string) => Person[] {
  const find = finders.get(people) ?? nameFinder(people);
  finders.set(people, find);
  return find;
}
