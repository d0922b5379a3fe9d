/*
 * Checks how `askTranslations` batches, repeats and stores its requests, with `fetch` replaced and
 * the clock under the test's control. The fake `fetch` writes the ids of each request into
 * `requests` and answers with the state that `states` holds for an id, or `translated`. Tests move
 * time forward by hand and then read the result through `shown`, which looks into the shared
 * `asked` store.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Translation } from '#shared/records/translation.ts';
import { asked, askTranslations, type Translatable, translationOf } from './translations.ts';

/** The ids of each request, oldest first. */
const requests: string[][] = [];
let states: Record<string, Translation['state']> = {};

beforeEach(() => {
  vi.useFakeTimers();
  // The store lives as long as the module. Left filled, it would make `m1` count as known in the
  // next test, and no request would go out.
  asked.set(new Map());
  requests.length = 0;
  states = {};
  vi.spyOn(globalThis, 'fetch').mockImplementation((_, request) => {
    const { items } = JSON.parse(request?.body as string) as { items: Pick<Translation, 'kind' | 'id'>[] };
    requests.push(items.map(({ id }) => id));
    const answers = items.map((item) => ({
      ...item,
      state: states[item.id] ?? 'translated',
      text: 'Hi',
      from: 'de',
    }));
    return Promise.resolve(Response.json(answers));
  });
});

const message = (id: number, text = 'Hallo'): Translatable => ({ kind: 'chat', id: `m${id}`, text });
const messages = Array.from({ length: 120 }, (_, id) => message(id));
/**
 * Advancing by zero lets pending promises finish without reaching the retries, which wait 1000 ms
 * or longer.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);
const shown = (item: Translatable) => translationOf(asked.get(), 'en', item)?.text;

test('messages are asked for in batches, the newest first, and each once', async () => {
  askTranslations('en', messages);
  await settle();
  // 120 messages in batches of 50 leave 20 for the third request.
  expect(requests.map(({ length }) => length)).toEqual([50, 50, 20]);
  expect(requests[0]?.[0]).toBe('m119');
  askTranslations('en', [...messages, message(120)]);
  await settle();
  expect(requests.slice(3)).toEqual([['m120']]);
});

test('an edited message loses the translation of its old words, also when that comes late', async () => {
  askTranslations('en', [message(1)]);
  // Both requests go out under the same key. The first answer then finds other words in the store
  // and is dropped.
  askTranslations('en', [message(1, 'Tschüss')]);
  expect(shown(message(1, 'Tschüss'))).toBeUndefined();
  await settle();
  expect(shown(message(1))).toBeUndefined();
  expect(shown(message(1, 'Tschüss'))).toBe('Hi');
});

test('a lost request goes again for as long as it takes', async () => {
  const answering = vi.mocked(fetch).getMockImplementation();
  vi.mocked(fetch).mockRejectedValue(new TypeError('offline'));
  askTranslations('en', [message(1)]);
  // Ten minutes hold far more than five rounds of 30 seconds, so this also shows that lost
  // requests do not use up the limit on tries.
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  if (answering) vi.mocked(fetch).mockImplementation(answering);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(shown(message(1))).toBe('Hi');
});

test('what the translator is still at is asked for again, and later what failed', async () => {
  states = { m1: 'waiting', m2: 'failed' };
  askTranslations('en', [message(1), message(2)]);
  await settle();
  states = {};
  // `waiting` is retried after one second and `failed` after thirty, so only `m1` has gone again
  // by now.
  await vi.advanceTimersByTimeAsync(1000);
  expect(requests.slice(1)).toEqual([['m1']]);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(requests.slice(-1)).toEqual([['m2']]);
  expect([message(1), message(2)].map(shown)).toEqual(['Hi', 'Hi']);
});
