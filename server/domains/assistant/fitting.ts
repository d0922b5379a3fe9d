/** The AI engine takes only so much at once. What was looked up first is the first to be told in fewer words. */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';

/** It goes there as a text within a text, in which each quotation mark takes one more. */
const bytesOf = (value: unknown): number => Buffer.byteLength(JSON.stringify(JSON.stringify(value)));

/** What was found goes there again in each round, so it is measured once. */
const measured = new WeakMap<object, number>();

function bytesOfFound(found: object): number {
  const bytes = measured.get(found) ?? bytesOf(found);
  measured.set(found, bytes);
  return bytes;
}

/** How much of each text and each list is left, gentlest first. Ids and times are shorter than any of these texts. */
const CUTS = [
  { text: 600, list: 25 },
  { text: 200, list: 10 },
  { text: 80, list: 3 },
];

export function fitting(input: AgentEngineInput, mostBytes: number): AgentEngineInput {
  const withoutFound = { ...input, rounds: input.rounds.map(() => ({ lookups: [] })) };
  const found = input.rounds.flatMap(({ lookups }) => lookups);
  let over = found.reduce((sum, lookup) => sum + bytesOfFound(lookup), bytesOf(withoutFound)) - mostBytes;
  if (over <= 0) return input;
  const fit = <Value extends object>(value: Value): Value => {
    if (over <= 0) return value;
    const before = bytesOfFound(value);
    for (const cut of CUTS) {
      const shorter = shortened(value, cut) as Value;
      const saved = before - bytesOf(shorter);
      if (saved >= over || cut === CUTS.at(-1)) {
        over -= saved;
        return shorter;
      }
    }
    return value;
  };
  const rounds = input.rounds.map(({ lookups }) => ({
    lookups: lookups.map((lookup) => ({ ...lookup, result: fit(lookup.result) }) as typeof lookup),
  }));
  // What people said is the last to go.
  const place = input.place && { ...input.place, messages: fit(input.place.messages) };
  return { ...input, rounds, place, history: fit(input.history) };
}

function shortened(value: unknown, cut: (typeof CUTS)[number]): unknown {
  if (typeof value === 'string') return value.slice(0, cut.text).toWellFormed();
  if (Array.isArray(value)) return value.slice(0, cut.list).map((one) => shortened(one, cut));
  if (typeof value !== 'object' || value === null) return value;
  const shorter = Object.entries(value).map(([name, one]) => [name, shortened(one, cut)] as const);
  const isCut = Object.values(value).some((one) => Array.isArray(one) && one.length > cut.list);
  return {
    ...Object.fromEntries(shorter),
    ...(isCut && 'more' in value && value.more === false && { more: true }),
  };
}
