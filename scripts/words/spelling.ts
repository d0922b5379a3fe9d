/** Looks words up in the dictionaries of `hunspell`. */
import { spawnSync } from 'node:child_process';
import type { LanguageRules } from './language-rules.ts';

/**
 * The words of each text that no dictionary has. All are asked for at once, since the dictionary takes longer to load
 * than to read. Nothing where it is not installed.
 */
export function misspelt(texts: readonly string[], rules: LanguageRules): Map<string, string[]> | undefined {
  const known = new Set(rules.words.split(/\s+/));
  const words = texts.map((text) => wordsIn(text, rules));
  const asked = [...new Set(words.flat())].filter((word) => !known.has(word));
  const { status, stdout } = spawnSync('hunspell', ['-i', 'utf-8', '-d', rules.dictionary, '-l'], {
    input: asked.join('\n'),
    encoding: 'utf8',
    maxBuffer: 1e8,
  });
  if (status !== 0) return undefined;
  const doubted = new Set(stdout.split('\n').filter(Boolean));
  return new Map(
    texts.map((text, index) => [text, (words[index] ?? []).filter((word) => doubted.has(word))]),
  );
}

/** Without placeholders, addresses, code and, in languages with letters of their own, Latin words. */
function wordsIn(text: string, { latin }: LanguageRules): string[] {
  const plain = text.replaceAll(/\{\w+\}|`[^`]*`|\S*[@/]\S*|\S+\.\w\S*/g, ' ');
  const words = plain.match(/[\p{L}\p{M}\u200c\u200d]+/gu) ?? [];
  return latin ? words.filter((word) => !/[A-Za-z]/.test(word)) : words;
}
