/** What sharing asks of the server, also in an organization other than the one at work here. */
import { queryOptions } from '@tanstack/react-query';
import type { ChatSidebar, Conversation, SentMessage, SpeedDialPerson } from '#shared/records/chat.ts';
import type { FileInfo } from '#shared/records/files.ts';
import type { Me } from '#shared/records/me.ts';
import type { Person } from '#shared/records/people.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { openDirect, postMessage } from '#web/chat/public/queries.ts';
import { ApiError, apiRequest, type Method, uploadFile } from '#web/foundation/api.ts';
import { translate } from '#web/foundation/words.ts';

/**
 * The time that any request gets, before the size of its body is added.
 */
const PATIENCE_MS = 120_000;
/**
 * A Blob of 5,000,000 bytes adds 1,000,000 ms to the two minutes, so a slow upload is not cut off
 * while it still moves.
 */
const SLOWEST_BYTES_PER_MS = 5;

type Asked = { body?: string | Blob; contentType?: string; headers?: Record<string, string> };

/** Asks with the token of a share session. Fails with words for the person. */
export async function fetchAsOrganization<Answer>(
  token: string,
  method: Method,
  path: string,
  { body, contentType, headers }: Asked = {},
): Promise<Answer> {
  // Only a Blob lengthens the wait. JSON bodies are strings and count as nothing.
  const size = body instanceof Blob ? body.size : 0;
  // A lost connection and a timeout both end as null here, so that the code below has one path for
  // every failure.
  const answer = await fetch(`/api/v1${path}`, {
    method,
    headers: {
      Authorization: `Bearer ${token}`,
      ...(method !== 'GET' && { 'X-Ketto-Request': '1' }),
      ...(contentType && { 'Content-Type': contentType }),
      ...headers,
    },
    ...(body !== undefined && { body }),
    signal: AbortSignal.timeout(PATIENCE_MS + size / SLOWEST_BYTES_PER_MS),
  }).catch(() => null);
  if (answer?.ok) return (await answer.json()) as Answer;
  // Zero stands for no answer at all, as against a status that the server sent.
  const status = answer?.status ?? 0;
  // A 401 gets words of its own, because there it is the token that was turned down and not the
  // connection that failed.
  throw new ApiError(
    status,
    'elsewhere',
    status === 401
      ? translate('That organization could not be opened. Try again.')
      : translate('That did not work. Check your connection and try again.'),
  );
}

/** Lets the person send in another of their organizations. It is forgotten with the sheet. */
export const shareSessionQuery = (organizationId: string) =>
  queryOptions({
    queryKey: ['varno', 'share-session', organizationId],
    // Asks as the person signed in here and gets a token for the other organization. It never goes
    // stale by age, so one token serves for as long as something uses the query.
    queryFn: async () => {
      const asked = { organizationId };
      const { access_token } = await apiRequest<{ access_token: string }>(
        'POST',
        '/me/share-sessions',
        asked,
      );
      return access_token;
    },
    meta: { staleOn: {} },
    staleTime: Number.POSITIVE_INFINITY,
    refetchOnWindowFocus: false,
    gcTime: 0,
    retry: 1,
  });

/** Where the person can send there, and whom they can name. */
export const shareSidebarQuery = (organizationId: string, token: string | undefined) =>
  queryOptions({
    queryKey: ['varno', 'share-sidebar', organizationId],
    // The reads run one after the other, and if one fails the whole query fails. The token is not
    // part of the key, so a new token alone does not fetch again.
    queryFn: async () => {
      const read = <Answer>(path: string) => fetchAsOrganization<Answer>(token ?? '', 'GET', path);
      const side = await read<ChatSidebar>('/chat/sidebar');
      const me = await read<Me>('/me');
      const people = (await read<{ data: Person[] }>('/people')).data;
      // Guests have nobody at hand.
      const suggested = me.varnoGuest
        ? []
        : (await read<{ data: SpeedDialPerson[] }>('/chat/speed-dial')).data;
      // ownId is undefined when the answer about the person holds no membership.
      return { side, ownId: me.membership?.id, people, suggested };
    },
    enabled: token !== undefined,
    meta: { staleOn: {} },
    gcTime: 0,
  });

/**
 * Attempt adds what tells a repeated message from a new one, such as the clientKey that stays the
 * same over retries.
 */
export type NewShare = {
  text: string;
  mentions: readonly string[];
  fileIds?: readonly string[];
} & Attempt;

/** The steps of sending, wherever that is. */
export type Sending = {
  /**
   * The ids of the uploaded files go into the fileIds of post, and the id of the opened
   * conversation becomes its first argument, so post comes last.
   */
  upload: (file: File) => Promise<FileInfo>;
  openDirect: (membershipIds: readonly string[]) => Promise<Conversation>;
  post: (conversationId: string, message: NewShare) => Promise<SentMessage>;
};

/**
 * For the organization at work, through the app's ordinary requests.
 */
export const sendingHere: Sending = {
  upload: (file) => uploadFile('/files', file),
  openDirect,
  post: postMessage,
};

/**
 * The same steps with a share session's token, so the sender need not know which organization it
 * is sending to.
 */
export function sendingWith(token: string): Sending {
  const send = <Answer>(path: string, body: object) =>
    fetchAsOrganization<Answer>(token, 'POST', path, {
      body: JSON.stringify(body),
      contentType: 'application/json',
    });
  return {
    // The file itself is the body, so its size lengthens the timeout. Its name travels in a
    // header, which cannot carry every character, and is percent-encoded for that.
    upload: (file) =>
      fetchAsOrganization(token, 'POST', '/files', {
        body: file,
        contentType: 'application/octet-stream',
        headers: { 'X-File-Name': encodeURIComponent(file.name) },
      }),
    openDirect: (membershipIds) => send('/chat/direct', { membershipIds }),
    post: (conversationId, message) => send(`/chat/conversations/${conversationId}/messages`, message),
  };
}
