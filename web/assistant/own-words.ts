import { lookUp, type Word, type WordValues } from '#shared/words.ts';
import { translate, translateSaid } from '#web/foundation/words.ts';

/** What somebody asks. `english`: what a button of ours says there, since plain rules read nothing else. */
export type AskedWords = { words: string; english?: string | undefined };

/** `inEnglish`: values that are said in another way there. */
export const ownWords = (key: Word, values?: WordValues, inEnglish?: WordValues): AskedWords => ({
  words: translate(key, values),
  english: lookUp({}, key, { ...values, ...inEnglish }),
});

/** Where there is no AI engine, Sibbo answers in English, with each sentence on a line of its own. Engines answer as they were asked. */
export const inOwnLanguage = (said: string): string =>
  said
    .split('\n')
    .map((line) => line && translateSaid(line))
    .join('\n');
