/** What Halvo Qimo is asked about tickets. Its answers take up to a minute. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type {
  AskOption,
  AskStep,
  AskTicketList,
  HabitAnswered,
  HabitOffer,
  OwnerSuggestion,
  QimoAskAnswer,
  ReplyBatch,
  RuleOffer,
} from '#shared/records/qimo-asks.ts';
import type { AskOutcome, AskStepRequest, NewAsk } from '#shared/rules/qimo-asks.ts';
import type { OfferAnswer } from '#shared/vocabulary/qimo-asks.ts';
import { apiRequest, LONG_PATIENCE_MS, queryString, wasRefused } from '#web/foundation/api.ts';
import { askAgain } from '#web/foundation/ask-again.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { askAboutTicket } from '../public/queries.ts';

/**
 * Prefix of each query key below, which keeps these entries apart from other cached data and lets
 * them be matched together.
 */
const base = ['varno', 'ketto-ai'] as const;

/**
 * Picks the fields by name, so the display name in target stays out of the request. A field added
 * to AskStep isn't sent until it is listed here too.
 */
export function stepWithoutTarget(step: AskStep): AskStepRequest {
  const { action, assigneeId, categoryId, priority, until, words } = step;
  return { action, assigneeId, categoryId, priority, until, words };
}

/** Asked through `askOnce`. */
export const postAsk = (ask: NewAsk & { clientKey: string }) =>
  apiRequest<QimoAskAnswer>('POST', '/ketto-ai/ask', ask, { patience: LONG_PATIENCE_MS });

export const findAskTickets = ({ steps, match }: Pick<AskOption, 'steps' | 'match'>) =>
  askAgain(() =>
    apiRequest<AskTicketList>('POST', '/ketto-ai/ask/tickets', {
      steps: steps.map(stepWithoutTarget),
      match,
    }),
  );

/** Nobody waits for it, and nobody misses it. */
export const postOutcome = (outcome: AskOutcome): void =>
  void apiRequest('POST', '/ketto-ai/ask/outcome', outcome).catch(() => {});

/**
 * Each ticketId has its own cache entry, and null, for no ticket, has one as well.
 */
export const startersQuery = (ticketId: string | null, zone: string | null) =>
  queryOptions({
    queryKey: [...base, 'ask', 'starters', ticketId],
    meta: { staleOn: {} },
    queryFn: () =>
      apiRequest<{ options: AskOption[] }>(
        'GET',
        `/ketto-ai/ask/starters${queryString({ ticket: ticketId, zone })}`,
      ),
  });

/**
 * A plain constant, since the request takes no arguments; answerHabit reuses its key to refresh
 * the same entry that useHabits reads.
 */
export const habitsQuery = queryOptions({
  queryKey: [...base, 'habits'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<{ offers: HabitOffer[] }>('GET', '/ketto-ai/habits'),
});
/**
 * While enabled is false nothing is fetched by this hook, but offers that are already cached are
 * still returned.
 */
export const useHabits = (enabled: boolean) => useQuery({ ...habitsQuery, enabled });

/**
 * The cached offers are marked stale only after the server has accepted the answer; a failed
 * request throws before that. The refresh isn't awaited, so the caller gets the result without
 * waiting for the new list.
 */
export async function answerHabit(id: string, answer: OfferAnswer): Promise<HabitAnswered> {
  const answered = await apiRequest<HabitAnswered>('POST', `/ketto-ai/habits/${id}/answer`, { answer });
  void appQueryCache.invalidateQueries({ queryKey: habitsQuery.queryKey });
  return answered;
}

export const findOwners = (ids: readonly string[]) =>
  apiRequest<{ people: OwnerSuggestion[] }>('POST', '/ketto-ai/ask/owners', { ids });

/**
 * A POST that is used as a read, cached by the ids and steps. The order of the ids counts: the
 * same tickets in another order are a separate entry. With an infinite staleTime, an offer isn't
 * fetched again just because of its age.
 */
export const ruleOfferQuery = (ids: readonly string[], { steps, match }: AskOption) =>
  queryOptions({
    queryKey: [...base, 'ask', 'rule', ids, steps],
    meta: { staleOn: {} },
    queryFn: () =>
      apiRequest<RuleOffer>('POST', '/ketto-ai/ask/rule', {
        ids,
        steps: steps.map(stepWithoutTarget),
        words: match.words,
      }),
    staleTime: Number.POSITIVE_INFINITY,
  });

export const saveRule = ({ rule }: Pick<RuleOffer, 'rule'>) => apiRequest('POST', '/rules', rule);

/**
 * The clientKey comes from the caller, outside the function given to askAgain, so each attempt
 * carries the same key. A key made inside would differ from one attempt to the next.
 */
export const startReplies = (ids: readonly string[], words: string | null, clientKey: string) =>
  askAgain(() => apiRequest<ReplyBatch>('POST', '/ketto-ai/ask/replies', { ids, words, clientKey }));

/** It writes on while a request is lost, so the next one asks again. */
export const replyBatchQuery = (batch: ReplyBatch) =>
  queryOptions({
    queryKey: [...base, 'ask', 'replies', batch.id],
    meta: { staleOn: {} },
    queryFn: () => apiRequest<ReplyBatch>('GET', `/ketto-ai/ask/replies/${batch.id}`),
    initialData: batch,
    retry: false,
    // Asks every 1.5 seconds until the batch is done or the server refuses. Any other error leaves
    // the interval running, which is why retry can be off: the next poll takes its place.
    refetchInterval: ({ state: { data, error } }) => (data?.done || wasRefused(error) ? false : 1500),
  });

/**
 * Answers with the batch as it is after the drop, which ReplyBatchPanel then shows in place of the
 * polled one.
 */
export const dropReplies = (id: string) => apiRequest<ReplyBatch>('POST', `/ketto-ai/ask/replies/${id}/drop`);

/** `replace`: also what a person wrote. */
export const draftReply = (ticketId: string, instruction: string, replace: boolean, clientKey: string) =>
  askAgain(() => askAboutTicket(ticketId, { task: 'draft_reply', instruction, replace, clientKey }));
