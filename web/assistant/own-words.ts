import { lookUp, type Word, type WordValues } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

/** What somebody asks. `english`: what a button of ours says there, since plain rules read nothing else. */
export type AskedWords = { words: string; english?: string | undefined };

/** `inEnglish`: values that are said in another way there. */
export const ownWords = (key: Word, values?: WordValues, inEnglish?: WordValues): AskedWords => ({
  words: translate(key, values),
  english: lookUp({}, key, { ...values, ...inEnglish }),
});
