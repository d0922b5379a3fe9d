/*
 * Checks that fitting shortens look-ups from the oldest on until the input keeps within the limit,
 * and hands back the very same object when nothing has to go.
 */
import { expect, test } from 'vitest';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { fitting } from './fitting.ts';

/**
 * Each preview is 300 characters but 600 bytes, so eight look-ups of 50 tickets come to over
 * 240,000 bytes, twice what the first call below allows.
 */
const tickets = Array.from({ length: 50 }, (_, number) => ({ number, preview: 'é'.repeat(300) }));
const lookup = (id: string) => ({ id, result: { ok: true, data: { tickets, more: false } } });
const input = {
  words: 'What is new?',
  history: [],
  place: null,
  rounds: [1, 2, 3, 4].map((round) => ({ lookups: [lookup(`a${round}`), lookup(`b${round}`)] })),
} as unknown as AgentEngineInput;
const sizes = ({ rounds }: AgentEngineInput) =>
  rounds.flatMap(({ lookups }) =>
    lookups.map(({ result }) => (result as { data: { tickets: unknown[]; more: boolean } }).data),
  );

test('what was looked up first is told in fewer words, so that the newest stays whole', () => {
  const fit = fitting(input, 120_000);
  expect(Buffer.byteLength(JSON.stringify(fit))).toBeLessThanOrEqual(120_000);
  const [oldest, newest] = [sizes(fit)[0], sizes(fit).at(-1)];
  expect([oldest?.tickets.length, oldest?.more]).toEqual([3, true]);
  expect(newest).toEqual({ tickets, more: false });
  expect(fitting(input, 1_000_000)).toBe(input);
});
