import { useEffect } from 'react';
import type { Translation } from '#shared/records/translation.ts';
import { useStorePart } from '#web/foundation/store.ts';
import { useLanguage } from '#web/foundation/words.ts';
import { asked, askTranslations, type Translatable, translationOf } from '../translations/translations.ts';
import { useTranslationStatus } from './queries.ts';

export type { Translatable };

/** Asks for what a screen shows in other languages. `TranslatedText` shows what comes. Keep the list until it changes. */
export function useTranslations(items: readonly Translatable[]): void {
  const language = useLanguage();
  const isAvailable = useTranslationStatus().data?.available === true;
  useEffect(() => {
    if (isAvailable) askTranslations(language, items);
  }, [language, isAvailable, items]);
}

/** What came of one of them. */
export function useTranslation(item: Translatable): Translation | undefined {
  const language = useLanguage();
  return useStorePart(asked, (known) => translationOf(known, language, item));
}
