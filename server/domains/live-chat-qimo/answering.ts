/** What Halvo Qimo answers a visitor who has a question of their own, from what the team told it and nothing else. */
import { z } from 'zod';
import { askEngine } from '#server/domains/qimo/public/engine.ts';
import { engineTask } from '#server/domains/qimo/public/engine-task.ts';
import type { ChatHandOver } from '#shared/records/tickets.ts';
import { shortHelpAnswerRule } from '#shared/rules/help.ts';
import { inPlainDigits } from '#shared/texts/plain-digits.ts';
import type { KnowledgeSearch } from './knowledge.ts';
import { smallTalk } from './small-talk.ts';

export type ChatLine = { from: 'visitor' | 'company'; text: string };

/** `handOver`: why a person has to go on. */
export type QimoReply = { text: string; handOver?: ChatHandOver['reason'] };

/** `fit`: how well its words fit the question, from 0 to 1. */
const known = z.object({ id: z.string(), question: z.string(), answer: z.string(), fit: z.number() });
const priced = z.object({
  id: z.string(),
  item: z.string(),
  price: z.string(),
  note: z.string(),
  fit: z.number(),
});
const chatRecord = z.object({
  company: z.string(),
  /** Oldest first. */
  conversation: z.array(z.object({ from: z.enum(['visitor', 'company']), text: z.string() })),
  knowledge: z.array(known),
  /** Null: it tells no prices. */
  prices: z.array(priced).nullable(),
});
type ChatRecord = z.output<typeof chatRecord>;

const answerTask = engineTask({
  name: 'answer to a visitor',
  instructions: [
    'You are Halvo Qimo, the assistant in the chat on the website of "company". Answer the visitor\'s last words in their',
    'language, in at most three short, friendly sentences, using "knowledge" and "prices" alone. Never invent facts, prices,',
    'dates or promises, and write each number as it stands there. With "prices" null you tell no price at all. Name in "cited"',
    'the ids of what you used: an answer from nothing of it is not sent.',
    'Answer {"text", "cited": [ids used], "helped": "answered" | "unsure" | "none", "route": "self" | "team", "reason"}.',
    'Choose "team" when a person should go on, with "reason": "asked_person" when the visitor wants one, "prices" when they',
    'ask for a price that you may not tell or do not know, otherwise "unsure".',
  ].join(' '),
  input: chatRecord,
  reply: shortHelpAnswerRule,
  sample: byWords,
});

/** As many as a question can be about. */
const MOST_ROWS = 12;

type Asked = {
  organizationId: string;
  company: string;
  lines: readonly ChatLine[];
  search: KnowledgeSearch;
  prices: boolean;
};

export async function answerVisitor(asked: Asked): Promise<QimoReply> {
  const { organizationId, company, lines, search, prices } = asked;
  const question = lastWords(lines);
  const fixed = smallTalk(question);
  if (fixed !== undefined) return { text: fixed };
  const rows = search(question).slice(0, MOST_ROWS);
  const record: ChatRecord = {
    company,
    conversation: [...lines],
    knowledge: rows.flatMap(({ entry: { id, kind, title, body }, fit }) =>
      kind === 'qa' ? { id, question: title, answer: body, fit } : [],
    ),
    prices: prices
      ? rows.flatMap(({ entry: { id, title, body, price }, fit }) =>
          price === null ? [] : { id, item: title, price, note: body, fit },
        )
      : null,
  };
  const reply = await askEngine(answerTask, record, organizationId);
  const text = reply.text.trim();
  if (reply.route === 'self' && text !== '' && isFounded(text, reply.cited, record)) return { text };
  const { reason } = reply as { reason?: unknown };
  const handOver = reason === 'asked_person' || reason === 'prices' ? reason : 'unsure';
  return { text: HAND_OVER_WORDS[handOver], handOver };
}

/**
 * What goes out here counts as the company's word. So it has to come from what the team wrote, with no number that does not stand
 * there: "Your refund of £5,000 is approved" is for a person to say.
 */
function isFounded(text: string, cited: readonly string[], record: ChatRecord): boolean {
  const { company, knowledge, prices } = record;
  const used = [...knowledge, ...(prices ?? [])].filter(({ id }) => cited.includes(id));
  const written = used.map((entry) => Object.values({ ...entry, id: '', fit: '' }).join('\n'));
  // Some companies have a number in their name.
  const known = new Set([company, ...written].flatMap(numbersIn));
  return used.length > 0 && numbersIn(text).every((number) => known.has(number));
}

/** 5,000 and 5.000 are the same one, and so are 49.90 and 49,9. */
function numbersIn(text: string): number[] {
  const numbers = inPlainDigits(text).match(/\d+(?:[.,'’٬٫]\d+|[ \u00a0\u202f]\d{3}(?!\d))*/g) ?? [];
  return numbers.map((number) => {
    const [, whole = number, part = ''] = /^(.*)\D(\d{1,2})$/.exec(number) ?? [];
    return Number(`${whole.replaceAll(/\D/g, '')}.${part}`);
  });
}

const HAND_OVER_WORDS = {
  asked_person: 'Of course. I am passing you on to a person, who will answer here.',
  prices: 'A person will follow up with pricing, here in this chat.',
  unsure: 'I am not sure about that one. I am passing you on to a person, who will answer here.',
};

const ASKS_FOR_PERSON = /\b(?:talk|speak|chat) (?:to|with)\b|\b(?:human|real person|call me)\b/i;
const ASKS_FOR_PRICE = /\b(?:prices?|pricing|costs?|charges?|fees?|how much|quote)\b/i;
/** Below it, what was found is about something else. */
const LEAST_FIT = 0.4;

/** Without an engine: the answer or the price whose words fit best. */
function byWords({ conversation, knowledge, prices }: ChatRecord): object {
  const question = lastWords(conversation);
  const pass = (reason: string) => ({ text: '', cited: [], route: 'team', helped: 'none', reason });
  if (ASKS_FOR_PERSON.test(question)) return pass('asked_person');
  if (!prices && ASKS_FOR_PRICE.test(question)) return pass('prices');
  const answers = [
    ...knowledge.map(({ id, answer, fit }) => ({ id, fit, text: answer })),
    ...(prices ?? []).map(({ id, item, price, note, fit }) => ({
      id,
      fit,
      text: [`${item}: ${price}`, note].filter(Boolean).join('\n'),
    })),
  ];
  const best = answers.toSorted((a, b) => b.fit - a.fit)[0];
  if (!best || best.fit < LEAST_FIT) return pass('unsure');
  return {
    text: best.text.slice(0, 2000).toWellFormed(),
    cited: [best.id],
    route: 'self',
    helped: 'answered',
  };
}

/** What the visitor wrote since the company's last words. */
function lastWords(lines: readonly ChatLine[]): string {
  const from = lines.findLastIndex(({ from }) => from === 'company') + 1;
  return lines
    .slice(from)
    .map(({ text }) => text)
    .join('\n');
}
