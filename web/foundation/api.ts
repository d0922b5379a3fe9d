/** Every call that pages make to the server's JSON API. */

import type { SignInIntent } from '#shared/vocabulary/sign-in.ts';
import { inEnglish } from '#shared/words.ts';
import { newClientKey } from './client-key.ts';

export type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

/** Why a call failed. `status` is 0 when no answer came; `message` is meant for the person. */
export class ApiError extends Error {
  readonly status: number;
  readonly code: string;
  /** Paths of the invalid fields. */
  readonly fields: readonly string[];

  constructor(status: number, code: string, message: string, fields: readonly string[] = []) {
    super(message);
    this.name = 'ApiError';
    this.status = status;
    this.code = code;
    this.fields = fields;
  }
}

let product = { name: 'Halvo CRM', tag: 'CRM' };

/** The product's name in texts and window titles, and its short form beside the maker's name. */
export const productName = (): string => product.name;
export const productTag = (): string => product.tag;

export function setProduct(name: string, tag: string): void {
  product = { name, tag };
}

/**
 * The latest answers, by their paths. Most things are read again and again, and the server sends only what changed.
 * They are kept here and not by the browser, which would write customers' e-mails to the disk.
 */
const latest = new Map<string, { etag: string; answer: unknown }>();
const MOST_ANSWERS = 50;

/** The names of the changes that answers came from. */
const changes = new WeakMap<object, string>();
const underway = new Map<string, Promise<unknown>>();

/** The live events of a change carry the same name as its answer. */
export const changeOf = (answer: object): string | undefined => changes.get(answer);

/** What the page still waits for, when the change is one of its own. */
export const answerUnderway = (change: string | undefined): Promise<unknown> | undefined =>
  change === undefined ? undefined : underway.get(change);

/**
 * Sends a request to `/api/v1` + path. The answer is what the server's route of that path returns. With `keepalive` the
 * request outlives the page; browsers allow that for bodies up to 64 KB.
 */
export async function apiRequest<Answer = void>(
  method: Method,
  path: string,
  body?: unknown,
  { keepalive = false } = {},
): Promise<Answer> {
  if (method === 'GET') return (await read(path)) as Answer;
  const change = newClientKey();
  const headers = {
    'X-Ketto-Request': '1',
    'X-Varno-Change': change,
    ...(body !== undefined && { 'Content-Type': 'application/json' }),
  };
  const asked = send(path, { method, headers, body: JSON.stringify(body), keepalive }).then(answerOf);
  underway.set(change, asked);
  try {
    const answer = await asked;
    if (typeof answer === 'object' && answer) changes.set(answer, change);
    return answer as Answer;
  } finally {
    underway.delete(change);
  }
}

async function read(path: string): Promise<unknown> {
  const earlier = latest.get(path);
  const headers: Record<string, string> = earlier ? { 'If-None-Match': earlier.etag } : {};
  const response = await send(path, { method: 'GET', headers });
  if (response.status === 304 && earlier) return earlier.answer;
  const answer = await answerOf(response);
  remember(path, response.headers.get('etag'), answer);
  return answer;
}

async function answerOf(response: Response): Promise<unknown> {
  if (response.status === 204) return undefined;
  const answer = await readJson(response);
  if (!response.ok) throw errorOf(response.status, answer, inEnglish('Something went wrong.'));
  return answer;
}

function remember(path: string, etag: string | null, answer: unknown): void {
  latest.delete(path);
  if (etag) latest.set(path, { etag, answer });
  const [oldest] = latest.keys();
  if (latest.size > MOST_ANSWERS && oldest !== undefined) latest.delete(oldest);
}

/** Lists come as the `data` of their answer. */
export async function readList<Item>(path: string): Promise<Item[]> {
  const { data } = await apiRequest<{ data: Item[] }>('GET', path);
  return data;
}

/** Posts the raw bytes of one file, until `signal` ends it. */
export async function uploadFile<Answer>(
  path: string,
  file: File,
  headers: Record<string, string> = {},
  signal?: AbortSignal,
): Promise<Answer> {
  const response = await send(path, {
    method: 'POST',
    headers: {
      'X-Ketto-Request': '1',
      'Content-Type': 'application/octet-stream',
      'X-File-Name': encodeURIComponent(file.name),
      ...headers,
    },
    body: file,
    signal,
  });
  const answer = await readJson(response);
  if (!response.ok) {
    const tooLarge = inEnglish('The file is larger than 25 MB.');
    const error = errorOf(
      response.status,
      answer,
      response.status === 413 ? tooLarge : inEnglish('Something went wrong.'),
    );
    throw new ApiError(error.status, error.code, error.message);
  }
  return answer as Answer;
}

/** Sends raw bytes, such as one piece of a large file. */
export async function sendBytes<Answer = void>(
  method: Method,
  path: string,
  bytes: Blob,
  headers: Record<string, string>,
): Promise<Answer> {
  const response = await send(path, {
    method,
    headers: { 'X-Ketto-Request': '1', 'Content-Type': 'application/octet-stream', ...headers },
    body: bytes,
  });
  const answer = await readJson(response);
  if (!response.ok) throw errorOf(response.status, answer, inEnglish('Something went wrong.'));
  return answer as Answer;
}

/** `?a=1&b=x`, without the members that are missing, null, empty or false; empty when nothing is left. */
export function queryString(values: Readonly<Record<string, unknown>>): string {
  const pairs = Object.entries(values).filter(
    ([, value]) => value != null && value !== '' && value !== false,
  );
  return pairs.length > 0
    ? `?${new URLSearchParams(pairs.map(([name, value]) => [name, String(value)]))}`
    : '';
}

/** Leaves the page for the sign-in service, which comes back to `returnTo`. */
export function signInRedirect(
  intent: SignInIntent = 'login',
  returnTo = location.pathname + location.search,
): void {
  location.assign(`/api/auth/login?${new URLSearchParams({ intent, returnTo })}`);
}

async function send(path: string, request: RequestInit): Promise<Response> {
  try {
    return await fetch(`/api/v1${path}`, { ...request, credentials: 'same-origin' });
  } catch {
    throw new ApiError(
      0,
      'network',
      `Could not reach ${productName()}. Check your connection and try again.`,
    );
  }
}

/** An answer that is not JSON counts as an empty object. */
async function readJson(response: Response): Promise<unknown> {
  try {
    return await response.json();
  } catch {
    return {};
  }
}

function errorOf(status: number, answer: unknown, fallback: string): ApiError {
  const error = (
    answer as { error?: { code?: string; message?: string; details?: { path: string }[] } } | null
  )?.error;
  const fields = error?.details?.map(({ path }) => path);
  return new ApiError(status, error?.code ?? 'internal', error?.message ?? fallback, fields);
}
