/** The few texts that the main process shows itself, in the language that the system prefers at that moment. */
import { app } from 'electron';
import { ts } from '#shared/i18n-server/ts.ts';
import { languageFromTags } from '#shared/languages.ts';
import type { WordValues } from '#shared/words.ts';

export function words(key: string, values?: WordValues): string {
  return ts(languageFromTags([...app.getPreferredSystemLanguages(), app.getLocale()]), key, values);
}
