import type { SearchedLanguage } from '#server/domains/qimo/public/word-search.ts';
import type { Language } from '#shared/languages.ts';

/** The languages that have help of their own. Everybody else reads it in English. */
export const HELP_LANGUAGES = ['en', 'de', 'ar'] as const satisfies readonly (Language & SearchedLanguage)[];
export type HelpLanguage = (typeof HELP_LANGUAGES)[number];

export const helpLanguageFor = (language: Language): HelpLanguage =>
  HELP_LANGUAGES.find((one) => one === language) ?? 'en';

/** Makes something for each of them. */
export const forHelpLanguages = <Made>(
  make: (language: HelpLanguage) => Made,
): Record<HelpLanguage, Made> => ({
  en: make('en'),
  de: make('de'),
  ar: make('ar'),
});
