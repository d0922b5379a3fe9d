/**
 * What pages ask of meetings. Whatever is pressed counts once, and for when it was pressed, so it is sent again when its answer
 * got lost.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type {
  ChangedMeeting,
  ClientSearchResult,
  MeetingListRow,
  MeetingLive,
  MeetingSummary,
  MeetingsStatus,
  ReadyPack,
  SummaryPlace,
  TranscriptView,
} from '#shared/records/meetings.ts';
import type { SpeakerNaming, SummaryEdit, UploadFailureReport } from '#shared/rules/meetings.ts';
import { ApiError, apiRequest, LONG_PATIENCE_MS, queryString } from '#web/foundation/api.ts';
import { askAgain } from '#web/foundation/ask-again.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { recordingDevice } from './recorder/numbers.ts';

/**
 * The id is encoded so that a slash or a question mark in it cannot change the path.
 */
const pathOf = (id: string) => `/sibbo/meetings/${encodeURIComponent(id)}`;
/**
 * The body is made once, before the first try, so each repeat sends the same one.
 */
const post = <Answer>(path: string, body?: unknown) => askAgain(() => apiRequest<Answer>('POST', path, body));

/** `pressedAt`: by this device's clock. The server is told how long ago that was. */
const press = (id: string, what: 'pause' | 'resume' | 'end', pressedAt: number, byItself?: boolean) =>
  askAgain(() =>
    apiRequest<ChangedMeeting>('POST', `${pathOf(id)}/${what}`, {
      ago: Math.max(0, Date.now() - pressedAt) / 1000,
      device: recordingDevice(),
      ...(byItself && { byItself }),
    }),
  );

/** Whoever acted on a summary that has changed since gets the latest one to look at. */
async function onLatest<Answer>(id: string, ask: () => Promise<Answer>): Promise<Answer> {
  try {
    return await askAgain(ask);
  } catch (error) {
    const isOld = error instanceof ApiError && error.code === 'changed';
    // Not awaited: the summary is read anew in the background while the caller gets its error
    // right away. Other errors leave the cache as it is.
    if (isOld) void appQueryCache.invalidateQueries(meetingLiveQuery(id));
    // Thrown on in either case, so that the edit or approval is never taken for done.
    throw error;
  }
}

export const meetingsApi = {
  // `clientKey` is the same in each repeat of one start, as it is part of the body.
  start: (place: SummaryPlace | null, clientKey: string) =>
    post<ChangedMeeting>('/sibbo/meetings', { place, clientKey }),
  announce: (id: string) => post<ChangedMeeting>(`${pathOf(id)}/announcement`),
  /** `byItself`: the device stopped recording, and nobody had pressed anything. */
  pause: (id: string, pressedAt: number, byItself?: boolean) => press(id, 'pause', pressedAt, byItself),
  // `pressedAt` stays fixed while `press` works out `ago` anew for each try: pressed at 0 s and
  // sent again at 5 s, it says 5.
  resume: (id: string, pressedAt: number) => press(id, 'resume', pressedAt),
  // The default is read once, when `end` is called, and not at each repeat.
  end: (id: string, pressedAt = Date.now()) => press(id, 'end', pressedAt),
  // Sent once, without `askAgain`: a failure goes straight to the caller.
  pieceProblem: (id: string, report: UploadFailureReport) =>
    apiRequest('POST', `${pathOf(id)}/problem`, report),
  setPlace: (id: string, place: SummaryPlace | null) =>
    askAgain(() => apiRequest<MeetingLive>('PUT', `${pathOf(id)}/place`, { place })),
  hideFromDay: (id: string) => post<void>(`${pathOf(id)}/day-hide`),
  retry: (id: string) => post<Partial<MeetingLive>>(`${pathOf(id)}/retry`),
  editSummary: (id: string, edit: SummaryEdit) =>
    onLatest(id, () => apiRequest<MeetingSummary>('PUT', `${pathOf(id)}/summary`, edit)),
  // `revision` is the one that the person was looking at. If the server answers 'changed',
  // `onLatest` has the live meeting read again, and nothing is approved on its behalf.
  approve: (id: string, revision: number) =>
    onLatest(id, () => apiRequest<MeetingSummary>('POST', `${pathOf(id)}/summary/approve`, { revision })),
  post: (id: string, place: SummaryPlace) => post<Partial<MeetingLive>>(`${pathOf(id)}/post`, { place }),
  nameSpeaker: (id: string, naming: SpeakerNaming) =>
    askAgain(() => apiRequest<MeetingSummary>('PUT', `${pathOf(id)}/speakers`, naming)),
  // The options are the fourth argument, so the missing body has to be given as undefined. Each
  // try has the long patience.
  pack: (id: string) =>
    askAgain(() =>
      apiRequest<ReadyPack>('POST', `${pathOf(id)}/pack`, undefined, { patience: LONG_PATIENCE_MS }),
    ),
  postTasks: (id: string) => post<ReadyPack>(`${pathOf(id)}/tasks/post`),
  // Asked once, unlike `postTasks`, so a lost answer shows up as an error.
  addLeft: (id: string, leftId: string, taskId: string) =>
    apiRequest<ReadyPack>('POST', `${pathOf(id)}/tasks/left/${leftId}`, { taskId }),
  shareBoard: (id: string, place: SummaryPlace | null) =>
    post<ReadyPack>(`${pathOf(id)}/board/share`, { place }),
};

/**
 * Query keys match by their beginning: this one covers the status and the list, but not single
 * meetings, whose third part is 'meeting'.
 */
const meetingsKey = ['varno', 'sibbo', 'meetings'] as const;
export const meetingsListKey = [...meetingsKey, 'list'] as const;
/**
 * Both begin with the same four parts, as the transcript's key does, so one prefix can reach
 * everything about a meeting.
 */
export const meetingQueryKeys = {
  live: (id: string) => ['varno', 'sibbo', 'meeting', id, 'live'] as const,
  pack: (id: string) => ['varno', 'sibbo', 'meeting', id, 'pack'] as const,
};

/** Whether Sibbo takes notes here, and how the month's minutes stand. */
export const meetingsStatusQuery = queryOptions({
  queryKey: [...meetingsKey, 'status'],
  meta: { staleOn: { settings: true, meeting: true } },
  queryFn: () => apiRequest<MeetingsStatus>('GET', '/sibbo/meetings/status'),
  staleTime: 30_000,
  retry: false,
});

/**
 * Within 15 seconds a new reader gets the cached list; `readMeetings` sets that to 0 and so asks
 * the server.
 */
export const meetingsListQuery = queryOptions({
  queryKey: meetingsListKey,
  meta: { staleOn: { meeting: true } },
  // The answer is unwrapped here, so the cache holds the plain array of rows.
  queryFn: async () => (await apiRequest<{ meetings: MeetingListRow[] }>('GET', '/sibbo/meetings')).meetings,
  staleTime: 15_000,
  retry: false,
});

/** As they are at this moment. */
export const readMeetings = () => appQueryCache.fetchQuery({ ...meetingsListQuery, staleTime: 0 });

/** Guests have no meetings of their own. */
export function useMeetings() {
  const isMember = !useIsGuest();
  const status = useQuery({ ...meetingsStatusQuery, enabled: isMember });
  // Waits for the status: until that has come, `data` is undefined and the comparison is false, so
  // no list is requested where Sibbo is not available.
  const list = useQuery({ ...meetingsListQuery, enabled: isMember && status.data?.available === true });
  // `rows` is empty while loading, for guests and after a failure alike; whoever must tell these
  // apart has to look at `status` as well.
  return { status: status.data, rows: list.data ?? [] };
}

/** A meeting with its notes and its summary, as it stands now. */
export const meetingLiveQuery = (id: string) =>
  queryOptions({
    queryKey: meetingQueryKeys.live(id),
    meta: { staleOn: { meeting: ({ meetingId }) => meetingId === id } },
    queryFn: () => apiRequest<MeetingLive>('GET', `${pathOf(id)}/live`),
    retry: false,
  });

export const meetingTranscriptQuery = (id: string) =>
  queryOptions({
    queryKey: ['varno', 'sibbo', 'meeting', id, 'transcript'],
    meta: { staleOn: { meeting: ({ meetingId }) => meetingId === id } },
    queryFn: () => apiRequest<TranscriptView>('GET', `${pathOf(id)}/transcript`),
    staleTime: 60_000,
    retry: false,
  });

export const meetingPackQuery = (id: string) =>
  queryOptions({
    queryKey: meetingQueryKeys.pack(id),
    meta: { staleOn: { meeting: ({ meetingId }) => meetingId === id, tasks: true, sibbo: true } },
    // This read is a POST that goes through `askAgain`, which does the repeating; `retry: false`
    // keeps the query from adding rounds of its own.
    queryFn: () => meetingsApi.pack(id),
    retry: false,
  });

/**
 * The words are part of the key, so each search has its own entry and a slow answer to earlier
 * words cannot replace a later one. Empty words send nothing.
 */
export const meetingClientsQuery = (words: string) =>
  queryOptions({
    queryKey: ['varno', 'sibbo', 'meeting-clients', words],
    meta: { staleOn: {} },
    queryFn: () =>
      apiRequest<ClientSearchResult>('GET', `/sibbo/meetings/clients${queryString({ q: words })}`),
    enabled: words !== '',
    retry: false,
  });

/**
 * While `isWanted` is false nothing is requested, though a transcript that is already cached is
 * still returned.
 */
export const useMeetingTranscript = (id: string, isWanted = true) =>
  useQuery({ ...meetingTranscriptQuery(id), enabled: isWanted });
