import { queryOptions, useQuery } from '@tanstack/react-query';
import type { Language } from '#shared/languages.ts';
import type { AssignOfferState, QimoTaskResult } from '#shared/records/qimo.ts';
import type { QuickReplyPrefs, QuickReplyReport, QuickReplySet } from '#shared/records/quick-replies.ts';
import type {
  TranslatableKind,
  TranslatedDraft,
  Translation,
  TranslationStatus,
} from '#shared/records/translation.ts';
import type { NewQimoTask } from '#shared/rules/qimo-tasks.ts';
import type { QuickReplyOutcome } from '#shared/rules/quick-replies.ts';
import type { OfferAnswer } from '#shared/vocabulary/qimo-asks.ts';
import { apiRequest, LONG_PATIENCE_MS, queryString } from '#web/foundation/api.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { myRepliesQuery } from '#web/foundation/queries.ts';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';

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

const quickRepliesKey = ['varno', 'quick-replies'] as const;

const quickReplyPrefsQuery = queryOptions({
  queryKey: [...quickRepliesKey, 'prefs'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<QuickReplyPrefs>('GET', '/quick-replies/prefs'),
  staleTime: 5 * 60_000,
});
/** Nothing for guests. */
export const useQuickReplyPrefs = () => useQuery({ ...quickReplyPrefsQuery, enabled: !useIsGuest() });

/** What was suggested before may not be so any more. */
export const refreshQuickReplies = () => appQueryCache.invalidateQueries({ queryKey: quickRepliesKey });

async function showPrefs(prefs: QuickReplyPrefs): Promise<void> {
  await showAnswer(quickReplyPrefsQuery, prefs);
  await refreshQuickReplies();
}

export const changeQuickReplyPrefs = async (change: { strip?: boolean; usual?: 'yes' | 'no' }) =>
  showPrefs(await apiRequest<QuickReplyPrefs>('PUT', '/quick-replies/prefs', change));

/** What was counted of the person's usual replies is gone. */
export const forgetUsualReplies = async () =>
  showPrefs(await apiRequest<QuickReplyPrefs>('POST', '/quick-replies/forget'));

const quickReplyReportQuery = queryOptions({
  queryKey: [...quickRepliesKey, 'report'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<QuickReplyReport>('GET', '/quick-replies/report'),
  staleTime: 5 * 60_000,
});
export const useQuickReplyReport = () => useQuery(quickReplyReportQuery);

const assignOfferQuery = queryOptions({
  queryKey: ['varno', 'ketto-ai', 'assign', 'offer'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<AssignOfferState>('GET', '/ketto-ai/assign/offer'),
  staleTime: 5 * 60_000,
});
/** Whether to offer that Halvo Qimo gives out tickets. Only for those who may decide it. */
export const useAssignOffer = (enabled: boolean) => useQuery({ ...assignOfferQuery, enabled });

export async function answerAssignOffer(answer: OfferAnswer): Promise<void> {
  await showAnswer(
    assignOfferQuery,
    await apiRequest<AssignOfferState>('POST', '/ketto-ai/assign/offer', { answer }),
  );
}

/** `last`: the customer's last message, since another one wants other answers. */
export type AnsweredMessage =
  { place: 'chat'; message: string } | { place: 'ticket'; ticket: string; last: string };

export const quickRepliesQuery = (answered: AnsweredMessage | null) =>
  queryOptions({
    queryKey: [...quickRepliesKey, answered],
    meta: { staleOn: {} },
    queryFn: () =>
      apiRequest<QuickReplySet>('GET', `/quick-replies${queryString({ ...answered, last: null })}`),
    staleTime: 60_000,
    refetchOnWindowFocus: false,
    retry: false,
  });

export const reportQuickReplies = (setId: string, outcome: QuickReplyOutcome): Promise<void> =>
  apiRequest('POST', `/quick-replies/${setId}/outcome`, outcome);

export async function answerQuickReplyOffer(answer: 'yes' | 'not_now' | 'never'): Promise<void> {
  await showPrefs(await apiRequest<QuickReplyPrefs>('POST', '/quick-replies/offer', { answer }));
}

/** Whether to keep a phrase among the person's own saved replies. Answers whether it is there. */
export async function answerSaveOffer(phrase: string, answer: 'save' | 'no'): Promise<boolean> {
  const { saved } = await apiRequest<{ saved: boolean }>('POST', '/quick-replies/save', { phrase, answer });
  void appQueryCache.invalidateQueries(myRepliesQuery);
  return saved;
}

/** What has its usual value is left out. */
export type TicketTask = Pick<NewQimoTask, 'task'> & Partial<Omit<NewQimoTask, 'clientKey'>>;

export const askAboutTicket = (ticketId: string, asked: TicketTask & { clientKey: string }) =>
  apiRequest<QimoTaskResult>('POST', `/tickets/${ticketId}/ketto-ai`, asked, { patience: LONG_PATIENCE_MS });
