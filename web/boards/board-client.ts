/**
 * Requests of an open board. Its key takes the place of the session, so no cookies go along, and the same pages serve
 * members, visitors and screens on a wall.
 */

import { inEnglish } from '#shared/words.ts';
import { ApiError, type Method } from '#web/foundation/api.ts';
import { asEnglish, translateSaid } from '#web/foundation/words.ts';

/** The board's key is not good any more: the person was taken off it, or signed out. */
export const isKeyGone = (error: unknown): boolean => error instanceof ApiError && error.code === 'no_board';

/** Without an answer after this time a request counts as lost: a line can be dead, and the browser waits for ever. */
const PATIENCE_MS = 60_000;

type Options = {
  method?: Method;
  /** Sent as JSON. */
  body?: unknown;
  /** The bytes of a file. */
  raw?: Blob;
  /** These win over all others. */
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** Arrives also when the page is closed right after it, unless it is large. */
  outlivesPage?: boolean;
};

/** Letters. Browsers let 64 KB go on without their page, all requests together. */
const MOST_WITHOUT_PAGE = 16_000;

export const boardAddress = (key: string, path: string): string => `/api/j/${encodeURIComponent(key)}${path}`;

/** `path` is what follows the board's key: `/snapshot`. */
export const boardRequest = <Answer = void>(key: string, path: string, options?: Options): Promise<Answer> =>
  boardFetch(boardAddress(key, path), options);

/** For those who have no key yet: joining, and screens that wait for a board. */
export const boardRootRequest = <Answer = void>(path: string, options?: Options): Promise<Answer> =>
  boardFetch(`/api/j${path}`, options);

async function boardFetch<Answer>(url: string, options: Options = {}): Promise<Answer> {
  const { raw, headers } = options;
  const body = options.body === undefined ? undefined : JSON.stringify(options.body);
  // Files take their time on slow lines.
  const signal = options.signal ?? (raw ? undefined : AbortSignal.timeout(PATIENCE_MS));
  const method = options.method ?? (body === undefined && !raw ? 'GET' : 'POST');
  const response = await send(url, {
    method,
    headers: {
      ...(method !== 'GET' && { 'X-Ketto-Request': '1' }),
      ...(raw && { 'Content-Type': 'application/octet-stream' }),
      ...(!raw && body !== undefined && { 'Content-Type': 'application/json' }),
      ...headers,
    },
    body: raw ?? body,
    keepalive: options.outlivesPage === true && (body?.length ?? 0) < MOST_WITHOUT_PAGE,
    credentials: 'omit',
    signal,
  });
  if (response.status === 204) return undefined as Answer;
  const answer: unknown = await response.json().catch(() => ({}));
  if (response.ok) return answer as Answer;
  throw errorOf(response.status, answer);
}

async function send(url: string, request: RequestInit): Promise<Response> {
  try {
    return await fetch(url, request);
  } catch {
    const message = inEnglish('Could not reach the board. Check your connection and try again.');
    throw new ApiError(0, 'network', asEnglish(message));
  }
}

function errorOf(status: number, answer: unknown): ApiError {
  const { error } = (answer ?? {}) as {
    error?: { code?: string; message?: string; details?: { path: string }[] };
  };
  const usual = status === 413 ? inEnglish('The file is too large.') : inEnglish('Something went wrong.');
  const fields = error?.details?.map(({ path }) => path);
  const message = error?.message ? translateSaid(error.message) : asEnglish(usual);
  return new ApiError(status, error?.code ?? 'internal', message, fields);
}
