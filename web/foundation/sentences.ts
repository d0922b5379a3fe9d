import type { WordTable, WordValues } from '#shared/words.ts';

const PLACE = /\{\w+\}/g;
/** Of a sentence's own letters. With fewer, people's words could be taken for one. */
const LEAST_FIXED = 12;

type Sentence = { key: string; start: string; end: string; fixed: number };

/** Finds the key of a sentence whose values are filled in: "A task has at most {most} steps." for "… 30 steps." */
export function sentencesOf(
  table: WordTable,
): (said: string) => { key: string; values: WordValues } | undefined {
  let sentences: Sentence[] | undefined;
  return (said) => {
    // Most pages never ask.
    sentences ??= Object.keys(table)
      .filter((key) => key.includes('{'))
      .map((key) => {
        const texts = key.split(PLACE);
        return { key, start: texts[0] ?? '', end: texts.at(-1) ?? '', fixed: texts.join('').length };
      })
      .filter(({ fixed }) => fixed >= LEAST_FIXED)
      .toSorted((one, other) => other.fixed - one.fixed);
    for (const { key, start, end } of sentences) {
      const filled = said.startsWith(start) && said.endsWith(end) && patternOf(key).exec(said)?.slice(1);
      if (!filled) continue;
      const names = key.match(PLACE) ?? [];
      const values = names.map((name, at) => [name.slice(1, -1), filled[at] ?? '']);
      return { key, values: Object.fromEntries(values) };
    }
    return undefined;
  };
}

const patternOf = (key: string): RegExp => {
  const fixed = key.split(PLACE).map((text) => text.replaceAll(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`));
  return new RegExp(`^${fixed.join('(.+)')}$`, 's');
};
