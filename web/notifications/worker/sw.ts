/**
 * The browser's push worker, built to `/sw.js`: it shows notifications while the app is closed or hidden, and brings people
 * to what they click. It keeps nothing and never touches the page's requests.
 */
import { languageFromTags } from '#shared/languages.ts';
import type { PushPayload } from '#shared/records/live-events.ts';
import { cutText, type PushLines, previewLines, type Unchecked } from '#shared/texts/push-lines.ts';
import { pathIn } from '#shared/vocabulary/paths.ts';
import { lookUp, type WordTable, type WordValues } from '#shared/words.ts';
import type { WindowClient, WorkerScope } from './scope.ts';

type Kept = { url: string; orgId: string | null };

const worker = globalThis as unknown as WorkerScope & {
  /** Set by `/sw-words.js`. */
  VARNO_WORDS?: Partial<Record<string, WordTable>>;
};

try {
  worker.importScripts('/sw-words.js');
} catch {
  // It speaks English then.
}

function words(key: string, values?: WordValues): string {
  return lookUp(worker.VARNO_WORDS?.[languageFromTags(navigator.languages)] ?? {}, key, values);
}

worker.addEventListener('install', () => void worker.skipWaiting());
worker.addEventListener('activate', (event) => event.waitUntil(worker.clients.claim()));
worker.addEventListener('push', (event) => event.waitUntil(showPush(readPush(event.data))));
worker.addEventListener('notificationclick', (event) => {
  const { notification } = event;
  notification.close();
  event.waitUntil(open(notification.data as Partial<Kept> | null));
});

function readPush(data: { json: () => unknown } | null): Unchecked<PushPayload> {
  try {
    const push = data?.json();
    return typeof push === 'object' && push !== null ? push : {};
  } catch {
    return {};
  }
}

const APPROVAL = 'sign_in_approval';
/** They say themselves what there is to say. */
const OWN_LINES: readonly unknown[] = [APPROVAL, 'sibbo_summary', 'sibbo_minutes'];

async function showPush(push: Unchecked<PushPayload>): Promise<void> {
  const { kind, messageId, orgId } = (push.data ?? {}) as Unchecked<NonNullable<PushPayload['data']>>;
  const isApproval = kind === APPROVAL;
  const path = typeof push.url === 'string' && push.url.startsWith('/app') ? push.url : '/app';
  const hasOwnLine = OWN_LINES.includes(kind);
  const preview =
    push.preview === 'none' || hasOwnLine
      ? undefined
      : await previewLines(messageId, (address, request) => fetch(address, request), words);
  const { title, body } = preview ?? ownLines(push, hasOwnLine);
  const data: Kept = {
    url: isApproval ? '/app/approve-sign-in' : path,
    orgId: typeof orgId === 'string' ? orgId : null,
  };
  const options: NotificationOptions & { renotify: boolean } = {
    body,
    data,
    requireInteraction: isApproval,
    // What follows takes its place, and is told all the same.
    tag: typeof push.tag === 'string' && push.tag ? cutText(push.tag, 64) : 'varno',
    renotify: true,
    silent: push.sound === false,
  };
  await worker.registration.showNotification(title, options);
}

const ownLines = ({ title, body }: Unchecked<PushPayload>, hasOwnLine: boolean): PushLines => ({
  title: typeof title === 'string' ? cutText(title, 120) : words('New in Halvo Varno'),
  body: hasOwnLine && typeof body === 'string' ? cutText(body, 200) : words('Open Halvo Varno to read it.'),
});

/** Only pages with the app's frame listen: neither printed e-mails nor what guests have open. */
const listens = ({ url, focus }: WindowClient): boolean => {
  const { origin, pathname } = new URL(url);
  const isInFrame = /^\/app(\/|$)(?!desktop-|approve-sign-in|new-organization|tickets\/[^/]+\/print\/)/.test(
    pathname,
  );
  return origin === location.origin && isInFrame && focus !== undefined;
};

async function open(kept: Partial<Kept> | null): Promise<void> {
  const { pathname, search, hash } = new URL(kept?.url ?? '/app', location.origin);
  const url = pathname + search + hash;
  const pages = await worker.clients.matchAll({ type: 'window', includeUncontrolled: true });
  const page = pages.find(listens);
  if (!page) {
    const { href } = new URL(kept?.orgId ? pathIn(kept.orgId, url) : url, location.origin);
    await worker.clients.openWindow(href);
    return;
  }
  // The page opens it by itself: loaded anew, it would end a call. Some browsers do not let it come forward.
  await page.focus?.().catch(() => {});
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a worker's pages have one origin
  page.postMessage({ type: 'varno:notification-open', url, orgId: kept?.orgId ?? null });
}
