/*
 * Holds the rules for custom words and polishing to their exact messages, and runs the words of
 * each pack through the rule for new words. A pack fails here when one of its words breaks that
 * rule or stands in it twice.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import { WORD_PACKS } from '../vocabulary/word-packs.ts';
import { newVoiceWordRule, polishRule, voiceWordChangeRule } from './dictation.ts';
import { applyRule } from './form.ts';

const polish = (text: string) => ({ text, as: 'email', tone: 'firm' });

test.each<[z.ZodType, unknown, path: string, message: string]>([
  [voiceWordChangeRule, { text: '  ' }, 'text', 'Type the word.'],
  [voiceWordChangeRule, { soundsLike: '' }, 'soundsLike', 'Type the way it sounds.'],
  [voiceWordChangeRule, { text: 'a'.repeat(61) }, 'text', 'Keep it to 60 characters.'],
  [voiceWordChangeRule, { text: 'a\nb' }, 'text', 'Use letters, numbers and ordinary punctuation.'],
  [polishRule, polish(' '), 'text', 'There is nothing to polish yet.'],
  [polishRule, polish('a'.repeat(8001)), 'text', 'Polish up to 8000 characters at a time.'],
])('tells what is wrong: %#', (rule, value, path, message) => {
  expect(applyRule(rule, value)).toEqual({ ok: false, failures: [{ path, message }] });
});

test('a text is polished as any message unless told otherwise', () => {
  // The outer spaces make it 8002 units, yet it passes, as trimming comes before counting.
  expect(applyRule(polishRule, polish(` ${'a'.repeat(8000)} `))).toEqual({
    ok: true,
    value: { ...polish('a'.repeat(8000)), kind: 'none' },
  });
});

test.each(WORD_PACKS)('the words of $key can be added, each once', ({ words }) => {
  for (const word of words) {
    // A partial match, because the cleaned value also carries `scope`.
    expect(applyRule(newVoiceWordRule, { ...word, scope: 'team' })).toMatchObject({ ok: true, value: word });
  }
  // Words that differ only in case become one entry, which makes the set smaller than the list.
  expect(new Set(words.map(({ text }) => text.toLowerCase())).size).toBe(words.length);
});
