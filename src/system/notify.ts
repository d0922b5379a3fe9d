/** System notifications: what a push tells, in the words that the person lets it use. */
import { Notification } from 'electron';
import type { PushPayload } from '#shared/records/live-events.ts';
import { cutText, type PushLines, previewLines, type Unchecked } from '#shared/texts/push-lines.ts';
import { varnoFetch } from '../api.ts';
import { sessionToken } from '../session.ts';
import { words } from '../words.ts';
import { setBadge } from './badge.ts';

/** Without a reference a notification would be gone before it is clicked. */
const shown = new Set<Notification>();

/** `open` opens the push's screen when the person clicks. */
export async function showPush(
  push: Unchecked<PushPayload>,
  open: (path: string, organizationId?: string) => void,
): Promise<void> {
  if (!Notification.isSupported()) return;
  // Before anything is waited for, so that an older count never follows a newer one.
  if (push.badge !== undefined) setBadge(push.badge);
  const { url } = push;
  const path = typeof url === 'string' && url.startsWith('/app') ? url : '/app';
  const { orgId } = (push.data ?? {}) as Unchecked<NonNullable<PushPayload['data']>>;

  const wasSignedIn = sessionToken() !== undefined;
  const lines = await linesOf(push);
  // Who has signed out meanwhile leaves no words behind.
  if (wasSignedIn && !sessionToken()) return;
  // The page plays the tone itself.
  const notification = new Notification({ ...lines, silent: true });
  const forget = () => shown.delete(notification);
  shown.add(notification);
  notification.once('click', () => {
    forget();
    open(path, typeof orgId === 'string' ? orgId : undefined);
  });
  notification.once('close', forget);
  notification.once('failed', forget);
  notification.show();
}

async function linesOf({ title, body, preview, data }: Unchecked<PushPayload>): Promise<PushLines> {
  const message =
    preview === 'none'
      ? undefined
      : await previewLines((data as PushPayload['data'])?.messageId, varnoFetch, words);
  const ownTitle = typeof title === 'string' ? cutText(title, 120) : words('New in Halvo Varno');
  const ownBody =
    typeof body === 'string' && body ? cutText(body, 200) : words('Open Halvo Varno to read it.');
  return {
    title: message?.title ?? ownTitle,
    body: (preview === 'full' ? message?.body : undefined) ?? ownBody,
  };
}
