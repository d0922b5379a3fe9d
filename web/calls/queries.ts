import { infiniteQueryOptions, queryOptions, useQuery } from '@tanstack/react-query';
import type {
  Call,
  CallBeat,
  LiveCall,
  PresentAnswer,
  RingablePeople,
  ScreenAnswer,
} from '#shared/records/calls.ts';
import type { ChatFiles } from '#shared/records/chat.ts';
import type { FileInfo } from '#shared/records/files.ts';
import type { Me } from '#shared/records/me.ts';
import type { callSoundRule, callVideoRule, JoinCall, PresentInCall } from '#shared/rules/calls.ts';
import { ApiError, apiRequest, queryString, uploadFile, wasRefused } from '#web/foundation/api.ts';
import { fetchWhole } from '#web/foundation/fetch-whole.ts';
import type { CallAlerts } from '#web/foundation/host/phone-calls.ts';
import { nativeHost, varnoDesktop } from '#web/foundation/host.ts';

const LIVE_EVERY_MS = 15_000;
/** People wait for these with the phone at their ear. */
const PATIENCE = { patience: 10_000 };

/** The call that runs in a conversation. */
export const liveCallQuery = (conversationId: string) =>
  queryOptions({
    queryKey: ['varno', 'calls', 'live', conversationId],
    queryFn: () => apiRequest<LiveCall>('GET', `/calls?conversationId=${conversationId}`),
    meta: { staleOn: { call: (event) => event.conversationId === conversationId } },
    refetchInterval: LIVE_EVERY_MS,
  });

/** Who is in a call, for its card. */
const callPeopleQuery = (id: string) =>
  queryOptions({
    queryKey: ['varno', 'calls', 'card', id, 'people'],
    queryFn: () => readCall(id),
    meta: { staleOn: { call: ({ callId }) => callId === id } },
    staleTime: LIVE_EVERY_MS,
  });
export const useCallPeople = (id: string, enabled: boolean) => useQuery({ ...callPeopleQuery(id), enabled });

export const readRingable = (conversationId: string): Promise<RingablePeople> =>
  apiRequest('GET', `/calls/ringable?conversationId=${conversationId}`);

export const readCall = (id: string): Promise<Call> => apiRequest('GET', `/calls/${id}`);

/** All that goes through here is the same when it comes twice: nobody rings on alone because an answer got lost. */
export const postCall = (
  conversationId: string,
  ring: readonly string[],
  nativeAudio: boolean,
): Promise<Call> => {
  const call = { conversationId, ...(nativeAudio && { nativeAudio }), ...(ring.length > 0 && { ring }) };
  return twice(() => apiRequest('POST', '/calls', call, PATIENCE));
};
/** `how` is empty for whoever comes in by a browser. */
export const joinCall = (id: string, how: JoinCall): Promise<Call> =>
  twice(() =>
    apiRequest('POST', `/calls/${id}/join`, Object.keys(how).length > 0 ? how : undefined, PATIENCE),
  );
/** For a phone that shares its screen by itself. */
export const askScreenAccess = (id: string): Promise<ScreenAnswer> =>
  apiRequest('POST', `/calls/${id}/screen`);

async function twice<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  try {
    return await ask();
  } catch (error) {
    if (wasRefused(error)) throw error;
    return await ask();
  }
}

export const declineCall = (id: string): Promise<void> =>
  twice(() => apiRequest('POST', `/calls/${id}/decline`, undefined, PATIENCE));
export const ringMore = (id: string, membershipIds: readonly string[]): Promise<Call> =>
  apiRequest('POST', `/calls/${id}/people`, { membershipIds });
export const mergeCalls = (id: string, from: string): Promise<Call> =>
  twice(() => apiRequest('POST', `/calls/${id}/merge`, { from }, PATIENCE));
export const presentInCall = (id: string, what: PresentInCall): Promise<PresentAnswer> =>
  apiRequest('POST', `/calls/${id}/present`, what);
/** Files of one's chats that a call can present, those of its own conversation first. */
export const chatFilesQuery = (callId: string, words: string, first: string | undefined) =>
  infiniteQueryOptions({
    queryKey: ['varno', 'call', 'files', callId, words],
    meta: { staleOn: {} },
    staleTime: 0,
    queryFn: ({ pageParam: before }) =>
      apiRequest<ChatFiles>(
        'GET',
        `/chat/files${queryString({ presentable: 1, limit: 30, q: words, first, before })}`,
      ),
    initialPageParam: undefined as string | undefined,
    getNextPageParam: ({ next }) => next,
  });

export const uploadToPresent = (file: File, signal: AbortSignal): Promise<FileInfo> =>
  uploadFile('/files', file, {}, signal);

/** The bytes of what is presented: a PDF or a picture. */
export async function fetchPresented(callId: string, fileId: string, signal: AbortSignal) {
  const address = `/api/v1/calls/${callId}/file?file=${encodeURIComponent(fileId)}`;
  const local = nativeHost ? await nativeHost.localUrl(address) : address;
  return await fetchWhole(local, { cache: 'default', credentials: 'same-origin', signal });
}
export const reportSound = (id: string, report: Readonly<typeof callSoundRule._output>): Promise<void> =>
  apiRequest('POST', `/calls/${id}/sound`, report);
export const reportVideo = (id: string, report: Readonly<typeof callVideoRule._output>): Promise<void> =>
  apiRequest('POST', `/calls/${id}/video`, report);

/** What the desktop app can share, as it is when one looks. */
export const screensQuery = queryOptions({
  queryKey: ['varno', 'calls', 'screens'],
  queryFn: async () => {
    if (!varnoDesktop) throw new Error('Only the desktop app lists screens.');
    return await varnoDesktop.listScreens();
  },
  meta: { staleOn: {} },
  staleTime: 0,
  gcTime: 0,
  retry: false,
  refetchOnWindowFocus: false,
});

/** What the phone around the page lets calls do. */
export const callAlertsQuery = queryOptions({
  queryKey: ['varno', 'call-alerts'],
  meta: { staleOn: {} },
  queryFn: async (): Promise<CallAlerts | null> => (await nativeHost?.calls?.alerts?.()) ?? null,
  staleTime: 60_000,
  retry: false,
});

/** Makes the organization the active one, if it is another. Answers whether it was. */
export async function workIn(organizationId: string): Promise<boolean> {
  const { organization } = await apiRequest<Me>('GET', '/me');
  if (organization?.id === organizationId) return false;
  await apiRequest('POST', '/me/active-organization', { organizationId });
  return true;
}

/**
 * What a device asks in its call. With its own key it needs no sign-in, so these go on while the person works in another
 * organization.
 */
export type CallPlace = { callId: string; deviceKey: string | null };

export const readOwnCall = ({ callId, deviceKey }: CallPlace): Promise<Call> =>
  deviceKey ? keyed('GET', deviceKey) : readCall(callId);

export async function beat({ callId, deviceKey }: CallPlace, camera: boolean): Promise<CallBeat> {
  if (!deviceKey) return await apiRequest('POST', `/calls/${callId}/heartbeat`, { camera });
  const answer = await keyed<CallBeat | undefined>('POST', `${deviceKey}/beat`, { camera });
  if (!answer) throw new Error('An empty answer is none.');
  return answer;
}

/** The page is closed right now, and nobody hears the answer. */
export function tellClosing({ deviceKey }: CallPlace): void {
  if (deviceKey) keyed('POST', `${deviceKey}/beat`, { isClosing: true }, { keepalive: true }).catch(() => {});
}

export const leaveCall = ({ callId, deviceKey }: CallPlace, hangUp: boolean): Promise<void> =>
  twice(() =>
    deviceKey
      ? keyed('POST', `${deviceKey}/leave`, hangUp ? { hangUp } : {})
      : apiRequest('POST', `/calls/${callId}/leave`, hangUp ? { hangUp } : undefined),
  );

export const holdCall = ({ callId, deviceKey }: CallPlace): Promise<void> =>
  deviceKey
    ? keyed('POST', `${deviceKey}/hold`, { on: true })
    : apiRequest('POST', `/calls/${callId}/hold`, { on: true });

async function keyed<Answer>(
  method: 'GET' | 'POST',
  path: string,
  body?: object,
  more?: RequestInit,
): Promise<Answer> {
  const response = await fetch(`/api/c/${path}`, {
    ...more,
    method,
    ...(body && {
      headers: { 'X-Ketto-Request': '1', 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    }),
    credentials: 'omit',
    signal: AbortSignal.timeout(PATIENCE.patience),
  });
  if (!response.ok) throw new ApiError(response.status, 'keyed', 'keyed request failed');
  return (response.status === 204 ? undefined : await response.json()) as Answer;
}
