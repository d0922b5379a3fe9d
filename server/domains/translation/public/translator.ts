/**
 * Asks the translation server of the settings, which speaks LibreTranslate's interface. What people write goes nowhere
 * else.
 */

import { nowInMs } from '#server/core/clock.ts';
import { Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import { atMost } from '#shared/at-most.ts';
import type { Language } from '#shared/languages.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { sameNumbers } from '../numbers.ts';

export type Translated = {
  /** The code of the language in which it was written. */
  from: string;
  text: string;
  numbers: 'none' | 'ok' | 'mismatch';
};

export const translatorIsAvailable = (): boolean => settings.translation.url !== '';

/** Such servers work on as many texts at a time as they have processors. */
const inTurn = atMost(4);
/** Whoever waits for a reply goes before those who read. */
const forWriters = atMost(2);
const PATIENCE_MS = 90_000;
/** Of a hundred. Below, "ok thx" is Danish. */
const LEAST_SURE = 50;

/** Null where there is nothing to translate: it is in that language already, or in none. */
export async function translateText(
  text: string,
  target: Language,
  { isAwaited = false } = {},
): Promise<Translated | null> {
  if (!/\p{L}{2}/u.test(text)) return null;
  const to = await codeFor(target);
  if (to === undefined) return null;
  type Answer = {
    translatedText: string;
    detectedLanguage?: { confidence: number; language: string };
  };
  const { translatedText, detectedLanguage } = await (isAwaited ? forWriters : inTurn)(() =>
    ask<Answer>('/translate', { q: text, source: 'auto', target: to, format: 'text' }),
  );
  const from = plainCode(detectedLanguage?.language ?? '');
  const isForeign = from !== target && (detectedLanguage?.confidence ?? 0) >= LEAST_SURE;
  if ((!isForeign && !isAwaited) || translatedText.trim() === text.trim()) return null;
  return { from, text: translatedText, numbers: sameNumbers(text, translatedText) };
}

const LANGUAGES_FOR_MS = HOUR_MS;
let known: { codes: readonly string[]; url: string; until: number } | undefined;

/** What the server calls the language: it may know Chinese as `zh-Hans`. Undefined where it cannot write it. */
async function codeFor(target: Language): Promise<string | undefined> {
  const { url } = settings.translation;
  if (known?.url !== url || known.until < nowInMs()) {
    const languages = await ask<{ code: string }[]>('/languages');
    known = { url, codes: languages.map(({ code }) => code), until: nowInMs() + LANGUAGES_FOR_MS };
  }
  return (
    known.codes.find((code) => code === target) ?? known.codes.find((code) => plainCode(code) === target)
  );
}

const plainCode = (code: string): string => code.split('-', 1)[0]?.toLowerCase() ?? '';

async function ask<Answer>(path: string, question?: object): Promise<Answer> {
  const { url, key } = settings.translation;
  try {
    const response = await fetch(url + path, {
      ...(question && {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ ...question, ...(key && { api_key: key }) }),
      }),
      signal: AbortSignal.timeout(PATIENCE_MS),
    });
    if (!response.ok) throw new Error(`It answered ${response.status}.`);
    return (await response.json()) as Answer;
  } catch (error) {
    console.error(`The translation server failed. ${error}`);
    throw new Refusal(502, 'translator_failed', 'This could not be translated just now. Try again.');
  }
}
