/** Every call that pages make to the server's JSON API. */

import { apiPath } from '#shared/api-path.ts';
import type { SignInIntent } from '#shared/vocabulary/sign-in.ts';
import { inEnglish } from '#shared/words.ts';
import { newClientKey } from './client-key.ts';
import { hearDate } from './server-clock.ts';
import { createStore, type Readable } from './store.ts';
import { asEnglish, translate, translateSaid } from './words.ts';

export type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

/**
 * Without an answer after this time a request counts as lost: a line can be dead, and the browser waits for ever. Whoever
 * tries again does it under the same key, so that what did arrive counts once.
 */
const PATIENCE_MS = 30_000;
/** Where the server itself waits for a mail server, or nobody is kept waiting. */
export const LONG_PATIENCE_MS = 120_000;
/** For the rest of an answer that has begun to come. */
const REST_PATIENCE_MS = 120_000;
/** What there is to send takes its time on slow lines. */
const SLOWEST_BYTES_PER_MS = 5;
/** Of a file that goes in one request. */
const MOST_FILE_BYTES = 25 * 1024 * 1024;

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

/** Signed out, too slow or too often: the server did not look at what was asked, and may take it later. */
const TURNED_AWAY: readonly number[] = [401, 408, 429];

/**
 * Somebody else is at work by now, or the same person in another organization. What they wrote is not lost: it waits until the page
 * shows its writer again.
 */
export const isOthersTurn = (error: unknown): boolean =>
  error instanceof ApiError && error.code === 'other_member';

/** The server understood and said no: nothing has happened. Without an answer, nobody can tell. */
export const wasRefused = (error: unknown): error is ApiError =>
  error instanceof ApiError &&
  error.status >= 400 &&
  error.status < 500 &&
  !TURNED_AWAY.includes(error.status);

let product = { name: 'Halvo CRM', tag: 'CRM' };

/** The product's name in texts and window titles, and its short form beside the maker's name. */
export const productName = (): string => product.name;
export const productTag = (): string => product.tag;

export function setProduct(name: string, tag: string): void {
  product = { name, tag };
}

const member = createStore<string | undefined>(undefined);

/**
 * What the page has for later, such as a recording, belongs to whom it showed then. It goes out only while the page shows them:
 * a person has a membership in each of their organizations.
 */
export const shownMember: Readable<string | undefined> = member;

let organization: string | undefined;
/** The organization in which it shows them. */
export const shownOrganization = (): string | undefined => organization;

/**
 * Whom the page shows, by their membership. Another window of the browser may sign somebody else in: the server refuses what
 * this one still asks for.
 */
export function askAs(membershipId: string | undefined, organizationId?: string): void {
  organization = organizationId;
  member.set(membershipId);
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

/** `turn`: so many requests had gone before, whatever becomes of the device's clock. */
type Asked = { at: number; turn: number };
const asked = new WeakMap<object, Asked>();
let turns = 0;

/** When the page asked for this answer. On a bad line, answers overtake each other. */
export const whenAsked = (answer: object): Asked => asked.get(answer) ?? { at: Date.now(), turn: turns };

/** What the page still waits for, when the change is one of its own. */
export const answerUnderway = (change: string | undefined): Promise<unknown> | undefined =>
  change === undefined ? undefined : underway.get(change);

type RequestOptions = { keepalive?: boolean; patience?: number; headers?: Readonly<Record<string, string>> };

/**
 * Sends a request to the path (see `apiPath`). The answer is what the server's route of that path returns. With `keepalive` the
 * request outlives the page; browsers allow that for bodies up to 64 KB.
 */
export async function apiRequest<Answer = void>(
  method: Method,
  path: string,
  body?: unknown,
  { keepalive = false, patience = PATIENCE_MS, headers: more = {} }: RequestOptions = {},
): Promise<Answer> {
  if (method === 'GET') return (await read(path, patience)) as Answer;
  const change = newClientKey();
  const headers = {
    'X-Ketto-Request': '1',
    'X-Varno-Change': change,
    ...(body !== undefined && { 'Content-Type': 'application/json' }),
    ...more,
  };
  const request = { method, headers, body: JSON.stringify(body), keepalive };
  const sent = send(path, request, answerOf, patience);
  underway.set(change, sent);
  try {
    const answer = await sent;
    if (typeof answer === 'object' && answer) changes.set(answer, change);
    return answer as Answer;
  } finally {
    underway.delete(change);
  }
}

/** While a screen is on its way to the eye. */
let shown: Promise<void> | undefined;
/** Pages that nobody looks at draw no frames. */
const LONGEST_FRAMES_MS = 500;

/**
 * For a screen that is drawn and has what people came for: what it reads beside that is asked for once they see it. On a slow
 * computer each question holds the next frame up.
 */
export async function showBeforeReading(): Promise<void> {
  const next = new Promise<void>((resolve) => {
    setTimeout(resolve, LONGEST_FRAMES_MS);
    // The second frame begins once the first is on the screen.
    requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(resolve)));
  });
  shown = next;
  await next;
  if (shown === next) shown = undefined;
}

async function read(path: string, patience: number): Promise<unknown> {
  if (shown) await shown;
  const earlier = latest.get(path);
  const headers: Record<string, string> = earlier ? { 'If-None-Match': earlier.etag } : {};
  const readAnswer = async (response: Response) => {
    notePlace(response.headers.get('x-varno-place'));
    if (response.status === 304 && earlier) return earlier.answer;
    const answer = await answerOf(response);
    remember(path, response.headers.get('etag'), answer);
    return answer;
  };
  return await send(path, { method: 'GET', headers }, readAnswer, patience);
}

/**
 * How far the live events were when the server began with the oldest of the page's answers: `run.number`. Some are asked for
 * before it is known who is there, and on a bad line they overtake each other.
 */
let oldestPlace: string | null = null;
let isTaken = false;

function notePlace(place: string | null): void {
  if (!place || isTaken) return;
  const [run, number] = place.split('.');
  const [oldestRun, oldest] = (oldestPlace ?? place).split('.');
  if (!oldestPlace || (run === oldestRun && Number(number) < Number(oldest))) oldestPlace = place;
}

/** For the page's first stream, which begins there. It is given once. */
export function takeOldestPlace(): string | null {
  const place = isTaken ? null : oldestPlace;
  isTaken = true;
  return place;
}

/** Only what can be read is an answer: it may be torn off, or the page of a proxy between here and the server. */
async function answerOf(response: Response): Promise<unknown> {
  if (!response.ok) throw await errorOf(response);
  return response.status === 204 ? undefined : await response.json();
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
  const request = {
    method: 'POST',
    headers: {
      'X-Ketto-Request': '1',
      'Content-Type': 'application/octet-stream',
      'X-File-Name': encodeURIComponent(file.name),
      ...headers,
    },
    body: file,
    signal,
  };
  return (await send(path, request, async (response) => {
    if (response.status !== 413 || file.size <= MOST_FILE_BYTES) return answerOf(response);
    throw await errorOf(response, asEnglish(inEnglish('The file is larger than 25 MB.')));
  })) as Answer;
}

/** Sends raw bytes, such as one piece of a large file. */
export async function sendBytes<Answer = void>(
  method: Method,
  path: string,
  bytes: Blob,
  headers: Record<string, string>,
  patience = PATIENCE_MS,
): Promise<Answer> {
  const request = {
    method,
    headers: { 'X-Ketto-Request': '1', 'Content-Type': 'application/octet-stream', ...headers },
    body: bytes,
  };
  return (await send(path, request, answerOf, patience)) as Answer;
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

async function send(
  path: string,
  request: Omit<RequestInit, 'headers'> & { headers: Record<string, string>; body?: string | Blob },
  readAnswer: (response: Response) => Promise<unknown>,
  patience = PATIENCE_MS,
): Promise<unknown> {
  const lost = new AbortController();
  const loseAfter = (ms: number) => setTimeout(() => lost.abort(), ms);
  const signal = request.signal ? AbortSignal.any([request.signal, lost.signal]) : lost.signal;
  let timer = loseAfter(patience + sizeOf(request.body) / SLOWEST_BYTES_PER_MS);
  turns += 1;
  const when = { at: Date.now(), turn: turns };
  try {
    const shown = member.get();
    const headers = { ...request.headers, ...(shown && { 'X-Varno-Member': shown }) };
    const response = await fetch(apiPath(path), { ...request, headers, signal, credentials: 'same-origin' });
    hearDate(response.headers.get('date'));
    clearTimeout(timer);
    timer = loseAfter(REST_PATIENCE_MS);
    const answer = await readAnswer(response);
    if (typeof answer === 'object' && answer) asked.set(answer, when);
    return answer;
  } catch (error) {
    if (error instanceof ApiError) throw error;
    const message = `Could not reach ${productName()}. Check your connection and try again.`;
    throw new ApiError(0, 'network', asEnglish(message));
  } finally {
    clearTimeout(timer);
  }
}

const sizeOf = (body: string | Blob = '') => (typeof body === 'string' ? body.length : body.size);

/** A proxy before the server may take less than the server does, and has no words that one could show. */
const usualWords = ({ status }: Response): string =>
  status === 413
    ? translate('This is too large for this server.')
    : asEnglish(inEnglish('Something went wrong.'));

async function errorOf(response: Response, fallback = usualWords(response)): Promise<ApiError> {
  type Refused = { error?: { code?: string; message?: string; details?: { path: string }[] } } | null;
  const { error } = ((await response.json().catch(() => null)) as Refused) ?? {};
  const fields = error?.details?.map(({ path }) => path);
  // Apps are told so with a 409, which elsewhere means that something has changed or gone.
  const status = error?.code === 'other_member' ? 401 : response.status;
  // Whoever knows who is signed in leads to the sign-in, and back.
  if (status === 401) window.dispatchEvent(new Event('varno:sign-in-missing'));
  const message = error?.message ? translateSaid(error.message) : fallback;
  return new ApiError(status, error?.code ?? 'internal', message, fields);
}
