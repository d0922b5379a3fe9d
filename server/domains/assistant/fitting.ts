/** The AI engine takes only so much at once. What was looked up first is the first to be told in fewer words. */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';

/** It goes there as a text within a text, in which each quotation mark takes one more. */
const bytesOf = (value: unknown): number => Buffer.byteLength(JSON.stringify(JSON.stringify(value)));

/** How much of each text and each list is left, gentlest first. Ids and times are shorter than any of these texts. */
const CUTS = [
  { text: 600, list: 25 },
  { text: 200, list: 10 },
  { text: 80, list: 3 },
];

export function fitting(input: AgentEngineInput, mostBytes: number): AgentEngineInput {
  let over = bytesOf(input) - mostBytes;
  if (over <= 0) return input;
  const fit = <Value>(value: Value): Value => {
    const before = bytesOf(value);
    for (const cut of over > 0 ? CUTS : []) {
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
