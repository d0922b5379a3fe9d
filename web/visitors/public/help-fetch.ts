/**
 * Requests of people without an account, from the pages of the website's chat and of help. What lets them in goes along in
 * a header and never as a cookie: other websites hold these pages.
 */
import { currentLanguage, translate, translateSaid } from '#web/foundation/words.ts';

type HelpDetail = { path: string; issue: string };

/** Why a request failed. `status` is 0 when no answer came; `message` is meant for the person. */
export class HelpError extends Error {
  override name = 'HelpError';
  readonly status: number;
  readonly details: readonly HelpDetail[];

  constructor(status: number, message: string, details: readonly HelpDetail[] = []) {
    super(message);
    this.status = status;
    this.details = details;
  }
}

type HelpRequest = {
  method?: string;
  headers?: Record<string, string>;
  /** The key to a chat. */
  token?: string | undefined;
  /** Sent as JSON, or else `body` as it is. */
  json?: unknown;
  body?: Blob | string;
  signal?: AbortSignal;
  /** Without an answer after this time the request counts as lost: a line can be dead. */
  patience?: number;
};

const PATIENCE_MS = 30_000;

/** The response, once its status tells of success. */
export const helpFetch = (url: string, request: HelpRequest = {}): Promise<Response> =>
  send(url, request, (response) => Promise.resolve(response));

/** What the response holds as JSON, or nothing where it has no content. */
export const helpJson = <Answer>(url: string, request: HelpRequest = {}): Promise<Answer> =>
  send(url, request, async (response) =>
    response.status === 204 ? (undefined as Answer) : ((await response.json()) as Answer),
  );

async function send<Answer>(
  url: string,
  { method = 'GET', headers, token, json, body, signal, patience = PATIENCE_MS }: HelpRequest,
  read: (response: Response) => Promise<Answer>,
): Promise<Answer> {
  const ending = new AbortController();
  const end = () => ending.abort(signal?.reason);
  if (signal?.aborted) end();
  signal?.addEventListener('abort', end);
  const timer = setTimeout(() => ending.abort(), patience);
  try {
    const response = await fetch(url, {
      method,
      headers: {
        'X-Ketto-Request': '1',
        // What the page speaks, which need not be what the browser does.
        'Accept-Language': currentLanguage(),
        ...headers,
        ...(token !== undefined && { 'X-Varno-Chat-Token': token }),
        ...(json !== undefined && { 'Content-Type': 'application/json' }),
      },
      body: json === undefined ? body : JSON.stringify(json),
      cache: 'no-store',
      signal: ending.signal,
    });
    if (!response.ok) throw await errorOf(response);
    return await read(response);
  } catch (error) {
    if (error instanceof HelpError || signal?.aborted) throw error;
    const message = translate("Can't reach the chat right now. Check your connection and try again.");
    throw new HelpError(0, message);
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', end);
  }
}

type Refused = { error?: { message?: unknown; details?: unknown } } | null;

async function errorOf(response: Response): Promise<HelpError> {
  const { error } = ((await response.json().catch(() => null)) as Refused) ?? {};
  const { message, details } = error ?? {};
  const told = typeof message === 'string' && message !== '' ? translateSaid(message) : null;
  const found = (Array.isArray(details) ? (details as Partial<HelpDetail>[]) : []).flatMap(
    ({ path, issue }) =>
      typeof path === 'string' ? { path, issue: typeof issue === 'string' ? issue : '' } : [],
  );
  return new HelpError(response.status, told ?? translate('Something went wrong. Please try again.'), found);
}
