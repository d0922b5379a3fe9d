/**
 * The translations that this page has asked for, each with the text that it was made from. A message is asked for once, in
 * batches with others; one that says something else since then is asked for anew.
 */

import { atMost } from '#shared/at-most.ts';
import type { Language } from '#shared/languages.ts';
import type { TranslatableKind, Translation } from '#shared/records/translation.ts';
import { TRANSLATION_BATCH } from '#shared/vocabulary/translation.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { createStore } from '#web/foundation/store.ts';
import { readTranslations } from '../public/queries.ts';

/** `text`: as it was written. */
export type Translatable = { kind: TranslatableKind; id: string; text: string };
type Asked = Translatable & { target: Language; tries: number; answer?: Translation };

export const asked = createStore<ReadonlyMap<string, Asked>>(new Map());

const keyOf = (target: Language, { kind, id }: Pick<Translatable, 'kind' | 'id'>) =>
  `${target} ${kind}:${id}`;

/** The page has other things to ask, too. */
const inTurn = atMost(2);
/** The server has waited for the translator already. */
const LATE_MS = 1000;
const AGAIN_MS = 30_000;
const MOST_TRIES = 5;

/** The last ones first: they are what people read. */
export function askTranslations(target: Language, items: readonly Translatable[]): void {
  const known = asked.get();
  const missing = items.filter((item) => known.get(keyOf(target, item))?.text !== item.text);
  send(missing.toReversed().map((item) => ({ ...item, target, tries: 0 })));
}

function send(items: readonly Asked[]): void {
  if (items.length === 0) return;
  remember(items);
  for (let from = 0; from < items.length; from += TRANSLATION_BATCH) {
    const batch = items.slice(from, from + TRANSLATION_BATCH);
    void inTurn(() => translate(batch));
  }
}

async function translate(batch: readonly Asked[]): Promise<void> {
  const [{ target } = { target: 'en' as const }] = batch;
  const answers = await readTranslations(
    target,
    batch.map(({ kind, id }) => ({ kind, id })),
    // Whoever is refused gets none, however often they ask.
  ).catch((error: unknown) => (wasRefused(error) ? [] : null));
  const answerTo = new Map(answers?.map((answer) => [answer.id, answer]));
  const answered = batch.map((item) => {
    const answer = answerTo.get(item.id);
    return answer ? { ...item, answer } : item;
  });
  remember(answered);
  sendLater(
    answered.filter(({ answer }) => answer?.state === 'waiting'),
    LATE_MS,
  );
  const failed = answered.flatMap((item) =>
    item.answer?.state === 'failed' && item.tries < MOST_TRIES ? { ...item, tries: item.tries + 1 } : [],
  );
  // Without a connection it is nobody's fault, however long that takes.
  sendLater(answers === null ? batch : failed, AGAIN_MS);
}

function sendLater(items: readonly Asked[], ms: number): void {
  if (items.length > 0) setTimeout(() => send(items.filter(isCurrent)), ms);
}

/** Nobody has asked for the message in other words since. */
const isCurrent = (item: Asked): boolean => asked.get().get(keyOf(item.target, item))?.text === item.text;

function remember(items: readonly Asked[]): void {
  asked.set((old) => {
    const next = new Map(old);
    for (const item of items) {
      const key = keyOf(item.target, item);
      // An answer that comes late is about words that are gone.
      if (item.answer === undefined || next.get(key)?.text === item.text) next.set(key, item);
    }
    return next;
  });
}

/** What there is of it. A text that was changed has none yet. */
export function translationOf(
  known: ReadonlyMap<string, Asked>,
  target: Language,
  { text, ...item }: Translatable,
): Translation | undefined {
  const found = known.get(keyOf(target, item));
  return found?.text === text ? found.answer : undefined;
}
