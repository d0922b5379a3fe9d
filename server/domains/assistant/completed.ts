/**
 * AI engines leave out what is empty, say a little more than there is room for, and propose the same change ticket by ticket. None
 * of that makes an answer worthless, so it is put in order before the answer's rule looks at it.
 */
import { partsOf } from '#shared/parts-of.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { type CheckedNumber, checkedNumber, checkNumbers, resultIn } from './public/numbers.ts';

/** What it means that a look-up says nothing of this. */
const ANY = {
  view: 'all',
  words: null,
  clientId: null,
  from: null,
  to: null,
  place: null,
  sort: null,
  way: null,
  limit: 10,
};
/** The same for a proposal. What would take something away has to be said. */
const USUAL = {
  then: 'waiting',
  mailboxId: null,
  invoiceId: null,
  notes: null,
  dueOn: null,
  message: null,
  reply: null,
  clientId: null,
  fromTicketId: null,
  phone: null,
  email: null,
  dueDays: null,
  validDays: null,
  send: false,
};

/** An engine only says what is to be worked out: what comes out, and whether people were right, is the server's. */
export const NUMBERS_OF_ENGINE = `{"said": their own words, "working": the calculation alone, such as "3 * 450 + 5%", "told": the result that they named, or null}`;

type Fields = Record<string, unknown>;

const fieldsOf = (value: unknown): Fields =>
  typeof value === 'object' && value !== null ? (value as Fields) : {};
const listOf = (value: unknown, most = Infinity): unknown[] =>
  Array.isArray(value) ? (value as unknown[]).slice(0, most) : [];
const cut = (value: unknown, most: number): unknown =>
  typeof value === 'string' ? value.slice(0, most).toWellFormed() : value;

/** The words of an answer, without what it proposes. */
export function completedWords(reply: unknown): object {
  const { text, ideas, numbers, followUps, ...answer } = fieldsOf(reply);
  return {
    mood: 'happy',
    ...answer,
    text: cut(text ?? '', limits.text),
    ideas: listOf(ideas, limits.ideas).map((one) => {
      const { title, detail = '' } = fieldsOf(one);
      return { title: cut(title, limits.ideaTitle), detail: cut(detail, limits.ideaDetail) };
    }),
    numbers: listOf(numbers, limits.numbers).flatMap((one) => workedOut(fieldsOf(one)) ?? []),
    // Half a question is none.
    followUps: listOf(followUps)
      .filter((one) => typeof one === 'string' && one.length <= limits.followUp)
      .slice(0, limits.followUps),
  };
}

function workedOut({ said, working, told }: Fields): CheckedNumber | undefined {
  if (typeof said !== 'string') return undefined;
  // Some engines forget to say it.
  const result =
    typeof told === 'number' ? String(told) : resultIn(textOf(told) || said.split('=')[1] || '', said);
  return checkedNumber({ said, working: textOf(working), told: result }) ?? checkNumbers(said)[0];
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

export function completed(reply: unknown): object {
  // What is to be remembered comes from a question of its own (memories.ts).
  const { kind, lookups, noticed: _, ...answer } = fieldsOf(reply);
  if (kind === 'lookup') {
    const whole = listOf(lookups, limits.lookups).map((one, place) => {
      const { tool, args } = fieldsOf(one);
      return { tool, id: `look${place + 1}`, args: { ...ANY, ...fieldsOf(args) } };
    });
    return { ...answer, kind, lookups: whole };
  }
  return {
    ...completedWords(answer),
    kind,
    cards: listOf(answer.cards, limits.cards),
    sources: listOf(answer.sources, limits.sources).map((one) => ({
      lookupId: 'look1',
      ...fieldsOf(one),
      label: '',
    })),
    proposals: gathered(listOf(answer.proposals).map(fieldsOf))
      .slice(0, limits.proposals)
      .map(({ kind: what, payload }, place) => ({
        ref: `p${place + 1}`,
        kind: what,
        payload: withLines({ ...USUAL, ...fieldsOf(payload) }),
      })),
  };
}

/** Of what is sold, one is meant where no number stands, and taxes are due. */
const withLines = (payload: Fields): Fields =>
  Array.isArray(payload.lines)
    ? { ...payload, lines: payload.lines.map((line) => ({ quantity: 1, taxed: true, ...fieldsOf(line) })) }
    : payload;

/** The same change of many tickets is one proposal, or as many as have room for them. */
function gathered(proposals: readonly Fields[]): Fields[] {
  const alike = Map.groupBy(proposals, ({ kind, payload }, place) =>
    kind === 'ticket.update' ? JSON.stringify(fieldsOf(payload).set) : place,
  );
  return [...alike.values()].flatMap((same) => {
    const [first = {}] = same;
    if (first.kind !== 'ticket.update') return same;
    const ids = same.flatMap(({ payload }) => listOf(fieldsOf(payload).ticketIds));
    const parts = ids.length > 0 ? partsOf(ids, limits.ticketIds) : [ids];
    return parts.map((ticketIds) => ({ ...first, payload: { ...fieldsOf(first.payload), ticketIds } }));
  });
}
