/** What pages ask of Sibbo in a call or a presentation. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type {
  CallSibboState,
  ListeningBeat,
  ListeningBegun,
  ServerListening,
} from '#shared/records/listening.ts';
import type { AddSibboRequest } from '#shared/rules/meetings.ts';
import { apiRequest } from '#web/foundation/api.ts';

/** Where it is reached. */
export type SibboTarget = {
  kind: 'call' | 'presentation';
  path: string;
  query: readonly ['varno', ...string[]];
};

export const callSibboTarget = (id: string): SibboTarget => ({
  kind: 'call',
  path: `/calls/${id}/sibbo`,
  query: ['varno', 'calls', id, 'sibbo'],
});
export const presentationSibboTarget = (id: string): SibboTarget => ({
  kind: 'presentation',
  path: `/presentations/${id}/sibbo`,
  query: ['varno', 'presentations', id, 'sibbo'],
});

const EACH_MS = 4000;

/** As it stands there now. While it is there, its notes grow. */
export const sibboStateQuery = ({ path, query }: SibboTarget) =>
  queryOptions({
    queryKey: query,
    queryFn: () => apiRequest<CallSibboState>('GET', path),
    // Also whenever people come and go, since who may add it depends on that.
    meta: { staleOn: { call: ({ callId }) => query.includes(callId), meeting: true } },
    refetchInterval: ({ state: { data } }) => (data?.sibbo ? EACH_MS : false),
    retry: false,
  });

/** `isOld`: the server could not be asked just now. Without a target there is nothing to ask. */
export function useSibboState(target: SibboTarget | null) {
  const { data, isError } = useQuery({
    ...sibboStateQuery(target ?? callSibboTarget('')),
    enabled: target !== null,
  });
  return { sibbo: data?.sibbo ?? null, canAdd: data?.canAdd ?? false, isOld: isError };
}

const post = <Answer>(path: string, body?: object, options?: { keepalive: boolean }) =>
  apiRequest<Answer>('POST', path, body, options);
const secondsSince = (time: number) => Math.max(0, Date.now() - time) / 1000;

/** `path`: of the target. Times are by this device's clock; the server is told how long ago they were. */
export const listenApi = {
  add: (path: string, how: AddSibboRequest) => post<CallSibboState>(path, how),
  pause: (path: string, at: number, session?: string) =>
    post<CallSibboState>(`${path}/pause`, { ago: secondsSince(at), session }),
  resume: (path: string, session?: string) => post<CallSibboState>(`${path}/resume`, { session }),
  mark: (path: string, clientKey: string) => post<CallSibboState>(`${path}/mark`, { clientKey }),
  end: (path: string, at: number) => post<CallSibboState>(`${path}/end`, { ago: secondsSince(at) }),
  listen: (path: string) => post<ListeningBegun>(`${path}/listen`),
  announced: (path: string, session: string) => post<CallSibboState>(`${path}/announced`, { session }),
  beat: (
    path: string,
    beat: { session: string; quiet?: boolean; over?: boolean },
    options?: { keepalive: boolean },
  ) => post<ListeningBeat>(`${path}/beat`, beat, options),
};

const listenerPath = (key: string) => `/api/sibbo-listener/${key}`;

/** For the page with which the server itself listens. */
export const serverListenerApi = {
  pathOf: listenerPath,
  open: (key: string) => apiRequest<ServerListening>('GET', listenerPath(key)),
  done: (key: string) => post<void>(`${listenerPath(key)}/done`),
};
