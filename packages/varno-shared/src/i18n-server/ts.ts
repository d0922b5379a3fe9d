import type { Language } from '../languages.ts';
import { lookUp, type WordValues } from '../words.ts';
import { SERVER_TABLES } from './tables.ts';

/** An English sentence in another language, for texts that are written outside the pages. */
export function ts(language: Language, key: string, values?: WordValues): string {
  return lookUp((language !== 'en' && SERVER_TABLES[language]) || {}, key, values);
}
