/** System notifications: what a push tells, in the words that the person lets it use. */
import { Notification } from 'electron';
import type { PushPayload, PushPreview } from '#shared/records/live-events.ts';
import { varnoFetch } from './api.ts';
import { setBadge } from './badge.ts';
import { words } from './words.ts';

/** As it came: nothing says that its members are what they should be. */
type Unchecked<Told> = { [Member in keyof Told]?: unknown };

type Lines = { title: string; body: string };

const PREVIEW_TIMEOUT_MS = 4000;

/** Without a reference a notification would be gone before it is clicked. */
const shown = new Set<Notification>();

/** `open` opens the push's screen when the person clicks. */
export async function showPush(push: Unchecked<PushPayload>, open: (path: string) => void): Promise<void> {
  if (!Notification.isSupported()) return;
  // Before anything is waited for, so that an older count never follows a newer one.
  if (push.badge !== undefined) setBadge(push.badge);
  const { url } = push;
  const path = typeof url === 'string' && url.startsWith('/app') ? url : '/app';

  // The page plays the tone itself.
  const notification = new Notification({ ...(await linesOf(push)), silent: true });
  const forget = () => shown.delete(notification);
  shown.add(notification);
  notification.once('click', () => {
    forget();
    open(path);
  });
  notification.once('close', forget);
  notification.once('failed', forget);
  notification.show();
}

async function linesOf({ title, body, preview, data }: Unchecked<PushPayload>): Promise<Lines> {
  const message =
    preview === 'none' ? undefined : await readPreview((data as PushPayload['data'])?.messageId);
  const ownTitle = typeof title === 'string' ? cut(title, 120) : words('New in Halvo Varno');
  const ownBody = typeof body === 'string' && body ? cut(body, 200) : words('Open Halvo Varno to read it.');
  return {
    title: message?.title ?? ownTitle,
    body: (preview === 'full' ? message?.body : undefined) ?? ownBody,
  };
}

/** Who wrote a message and what, which a push does not carry. Nothing when the server does not say it soon. */
async function readPreview(messageId: unknown): Promise<Lines | undefined> {
  if (typeof messageId !== 'string' || !/^[\da-f-]{36}$/.test(messageId)) return undefined;
  try {
    const signal = AbortSignal.timeout(PREVIEW_TIMEOUT_MS);
    const answer = await varnoFetch(`/api/v1/chat/messages/${messageId}/push-preview`, { signal });
    if (!answer.ok) return undefined;
    const { senderName: name, body, group, conversation } = (await answer.json()) as Unchecked<PushPreview>;
    if (typeof name !== 'string' || typeof body !== 'string') return undefined;
    const place = group ? (conversation as Unchecked<PushPreview['conversation']>)?.title : undefined;
    const isNamed = typeof place === 'string' && place !== '';
    const title = isNamed ? words('{name} in {conversation}', { name, conversation: place }) : name;
    return { title: cut(title, 120), body: cut(body, 300) };
  } catch {
    return undefined;
  }
}

/** Leaves no half of a character at the end. */
const cut = (text: string, length: number) => text.slice(0, length).replace(/[\ud800-\udbff]$/, '');
