/**
 * What pages ask Sibbo. Questions and cards count once however often they are sent, so each is sent again when its answer
 * got lost.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type {
  ActionEdit,
  InboxSprint,
  NoticedMemory,
  OpenedFile,
  SavedChat,
  SavedChatLine,
  SibboAction,
  SibboAnswer,
  SibboDay,
  SibboPrefs,
  SibboReceipt,
  SibboStatus,
  SimpleAnswer,
} from '#shared/records/sibbo.ts';
import type { FileOfPlace, SibboChatRequest, SimpleChatRequest } from '#shared/rules/sibbo.ts';
import { ApiError, apiRequest, LONG_PATIENCE_MS, queryString, readList } from '#web/foundation/api.ts';
import { askAgain } from '#web/foundation/ask-again.ts';
import { useHasStarted } from '#web/foundation/first-moments.tsx';
import { useIsGuest } from '#web/foundation/me.tsx';
import { ticketCountsQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { momentHere } from '#web/foundation/server-clock.ts';
import { ownTimeZone } from '#web/foundation/time-zones.ts';

const sibboQueryKey = ['varno', 'sibbo'] as const;
/** What is the person's alone. */
const sibboMeKey = ['varno', 'sibbo-me'] as const;

export const sibboStatusQuery = queryOptions({
  queryKey: sibboQueryKey,
  meta: { staleOn: { settings: true, people: true } },
  queryFn: () => apiRequest<SibboStatus>('GET', '/sibbo'),
  staleTime: 60_000,
  retry: false,
});
/** Nothing for guests. */
export function useSibboStatus() {
  const isGuest = useIsGuest();
  return useQuery({ ...sibboStatusQuery, enabled: useHasStarted() && !isGuest });
}

const sibboDayQuery = queryOptions({
  queryKey: [...sibboQueryKey, 'day'],
  meta: { staleOn: { ticket: true, sibbo: true, meeting: true, calendar: true } },
  queryFn: () => apiRequest<SibboDay>('GET', `/sibbo/agent/day${queryString({ tz: ownTimeZone() })}`),
  staleTime: 60_000,
});
export const useSibboDay = () => useQuery(sibboDayQuery);

/** Takes a meeting out of the day at once. What the server says afterwards holds. */
export async function hideMeetingFromDay(meetingId: string, hiding: Promise<unknown>): Promise<void> {
  await appQueryCache.cancelQueries(sibboDayQuery);
  appQueryCache.setQueryData(
    sibboDayQuery.queryKey,
    (day) => day && { ...day, meetings: day.meetings.filter((meeting) => meeting.meetingId !== meetingId) },
  );
  await hiding.catch(() => {});
  await appQueryCache.invalidateQueries(sibboDayQuery);
}

/** What the person promised in meetings. */
export const myPromisesQuery = queryOptions({
  queryKey: [...sibboQueryKey, 'promises', 'me'],
  meta: { staleOn: { sibbo: true, meeting: true } },
  queryFn: () => readList<{ id: string }>(`/sibbo/promises${queryString({ who: 'me' })}`),
});
export const keepPromise = (id: string): Promise<unknown> =>
  askAgain(() => apiRequest('PATCH', `/sibbo/promises/${id}`, { kept: true }));

/** A document of the CRM becomes the person's own copy. */
export const openFoundFile = (file: FileOfPlace): Promise<OpenedFile> =>
  apiRequest<OpenedFile>('POST', '/sibbo/files/open', file, { patience: LONG_PATIENCE_MS });

/** What every question comes with: when "tomorrow at 9" is. */
const fromHere = <Question>(question: Question) => ({ ...question, zone: ownTimeZone() || null });

export type SibboQuestion = Omit<SibboChatRequest, 'zone'>;

/** `chatId`: the chat that it belongs to, which begins with its first question. */
export const askSibbo = (chatId: string, question: SibboQuestion): Promise<SibboAnswer> =>
  askAgain(() =>
    apiRequest<SibboAnswer>('POST', `/sibbo/agent/chat${queryString({ chat: chatId })}`, fromHere(question), {
      patience: LONG_PATIENCE_MS,
    }),
  );

/** The question of a screen for one task, which stands in no chat. */
export const askForTask = (question: SibboQuestion): Promise<SibboAnswer> =>
  askAgain(() =>
    apiRequest<SibboAnswer>('POST', '/sibbo/agent/chat', fromHere(question), { patience: LONG_PATIENCE_MS }),
  );

/** In the short talk that nobody keeps. */
export const askSimply = (question: Omit<SimpleChatRequest, 'zone'>): Promise<SimpleAnswer> =>
  apiRequest<SimpleAnswer>('POST', '/sibbo/chat', fromHere(question), { patience: LONG_PATIENCE_MS });

const sprintQuery = queryOptions({
  queryKey: [...sibboQueryKey, 'sprint'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<InboxSprint>('GET', '/sibbo/agent/sprint'),
  // Each sprint begins with what waits then.
  gcTime: 0,
});
export const useInboxSprint = () => useQuery(sprintQuery);

/** For whoever has just given tickets out, and is told how many are left. */
export const refreshTicketCounts = (): Promise<void> => appQueryCache.invalidateQueries(ticketCountsQuery);

const receiptQuery = queryOptions({
  queryKey: [...sibboQueryKey, 'receipt', null],
  meta: { staleOn: { sibbo: true } },
  queryFn: () => apiRequest<SibboReceipt>('GET', '/sibbo/agent/receipt'),
});
export const useSibboReceipt = () => useQuery(receiptQuery);

const prefsQuery = queryOptions({
  queryKey: [...sibboQueryKey, 'prefs'],
  meta: { staleOn: { sibbo: true } },
  queryFn: () => apiRequest<SibboPrefs>('GET', '/sibbo/agent/prefs'),
});
export const useAgentPrefs = () => useQuery(prefsQuery);
export const setHourlyRate = (hourlyRateMinor: number) =>
  apiRequest('PUT', '/sibbo/agent/prefs', { hourlyRateMinor });

const activityQuery = queryOptions({
  queryKey: [...sibboQueryKey, 'activity'],
  // An e-mail may be taken back on its ticket.
  meta: { staleOn: { sibbo: true, ticket: true } },
  queryFn: () => readList<SibboAction>('/sibbo/agent/actions?status=done'),
});
export const useAgentActivity = () => useQuery(activityQuery);

/** What waits to be pressed, the latest first. */
export const waitingActionsQuery = queryOptions({
  queryKey: [...sibboQueryKey, 'waiting'],
  meta: { staleOn: { sibbo: true } },
  queryFn: () => readList<SibboAction>('/sibbo/agent/actions?status=proposed&limit=100'),
});

const actionPath = (id: string) => `/sibbo/agent/actions/${id}`;

export const readAction = (id: string): Promise<SibboAction> =>
  apiRequest<SibboAction>('GET', actionPath(id));
export const confirmAction = (id: string): Promise<SibboAction> =>
  askAgain(() => apiRequest<SibboAction>('POST', `${actionPath(id)}/confirm`));
export const undoAction = (id: string): Promise<SibboAction> =>
  askAgain(() => apiRequest<SibboAction>('POST', `${actionPath(id)}/undo`));
export const dismissAction = (id: string): Promise<void> =>
  askAgain(() => apiRequest('POST', `${actionPath(id)}/dismiss`));
export const editAction = (id: string, edit: ActionEdit): Promise<SibboAction> =>
  askAgain(() => apiRequest<SibboAction>('PATCH', actionPath(id), edit));
export const confirmActions = async (ids: readonly string[]): Promise<SibboAction[]> => {
  const { data } = await askAgain(() =>
    apiRequest<{ data: SibboAction[] }>('POST', '/sibbo/agent/actions/confirm', { ids }),
  );
  return data;
};

const A_MOMENT_MS = 1500;

/** An e-mail on its way: it may be taken back before it goes, or no mail server takes it. */
export const actionOnItsWayQuery = ({ id, result }: SibboAction) =>
  queryOptions({
    queryKey: [...sibboQueryKey, 'action', id],
    meta: { staleOn: { ticket: true, sibbo: true } },
    queryFn: () => readAction(id),
    gcTime: 0,
    refetchInterval: ({ state: { data } }) => {
      const { email, sendsAt } = data?.result ?? result ?? {};
      return email === 'waiting' && Math.max(A_MOMENT_MS, momentHere(sendsAt) - Date.now());
    },
  });

/** Its live event may get lost. */
const ANSWERING_MS = 10_000;

export const savedChatQuery = (id: string) =>
  queryOptions({
    queryKey: [...sibboMeKey, 'chats', 'one', id],
    // Sibbo may still be at work on its last question.
    meta: { staleOn: { sibbo: true } },
    queryFn: () => apiRequest<SavedChat>('GET', `/sibbo/agent/chats/${id}`),
    refetchInterval: ({ state: { data } }) => data?.answering === true && ANSWERING_MS,
    staleTime: 0,
    gcTime: 0,
    retry: false,
  });

const savedChatsQuery = queryOptions({
  queryKey: [...sibboMeKey, 'chats', 'list'],
  meta: { staleOn: { sibbo: true } },
  queryFn: () => readList<SavedChatLine>('/sibbo/agent/chats'),
  staleTime: 0,
  retry: false,
});
export const useSavedChats = () => useQuery(savedChatsQuery);

/** What was done stays known. */
export const clearChats = (): Promise<void> => askAgain(() => apiRequest('DELETE', '/sibbo/agent/chats'));

type SomeMemory = { id: string; about: Pick<NoticedMemory['about'], 'kind'> };

export async function forgetMemory({ id, about }: SomeMemory): Promise<void> {
  const kind = about.kind === 'me' ? 'memories' : 'client-memories';
  try {
    await askAgain(() => apiRequest('DELETE', `/sibbo/agent/${kind}/${id}`));
  } catch (error) {
    // Forgotten already: in another window, or the answer got lost.
    if (!(error instanceof ApiError && error.status === 404)) throw error;
  }
}

export const restoreNoticed = ({
  about,
  memoryKind,
  text,
}: Omit<NoticedMemory, 'id'>): Promise<NoticedMemory> =>
  askAgain(() =>
    apiRequest<NoticedMemory>('POST', '/sibbo/agent/noticed/restore', {
      about: about.kind === 'me' ? about : { kind: 'client', clientId: about.client.id },
      memoryKind,
      text,
    }),
  );
