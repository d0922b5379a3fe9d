import { queryOptions, useQuery } from '@tanstack/react-query';
import type { Language } from '#shared/languages.ts';
import type {
  TranslatableKind,
  TranslatedDraft,
  Translation,
  TranslationStatus,
} from '#shared/records/translation.ts';
import { apiRequest, LONG_PATIENCE_MS } from '#web/foundation/api.ts';

const translationStatusQuery = queryOptions({
  queryKey: ['varno', 'translations', 'status'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<TranslationStatus>('GET', '/translations/status'),
  staleTime: Number.POSITIVE_INFINITY,
});
/** Whether messages in other languages can be shown in the person's own. */
export const useTranslationStatus = () => useQuery(translationStatusQuery);

/** The server answers what is there after some seconds, and names what it is still at. */
export const readTranslations = (
  target: Language,
  items: readonly { kind: TranslatableKind; id: string }[],
) => apiRequest<Translation[]>('POST', '/translations', { target, items });

export const translateDraft = (text: string, target: Language) =>
  apiRequest<TranslatedDraft>(
    'POST',
    '/translations/draft',
    { text, target },
    { patience: LONG_PATIENCE_MS },
  );
