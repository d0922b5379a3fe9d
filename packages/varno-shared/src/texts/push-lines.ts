/** The lines of a system notification, as the desktop app and the browser's push worker make them. */
import type { PushPreview } from '../records/live-events.ts';
import type { WordValues } from '../words.ts';

export type PushLines = { title: string; body: string };

/** As it came: nothing says that its members are what they should be. */
export type Unchecked<Told> = { [Member in keyof Told]?: unknown };

const PREVIEW_TIMEOUT_MS = 4000;

/**
 * Who wrote a message and what, which a push does not carry. Nothing when the server does not say it soon. `ask` requests a
 * path of the server in the reader's name.
 */
export async function previewLines(
  messageId: unknown,
  ask: (path: string, request: { signal: AbortSignal }) => Promise<Response>,
  words: (key: string, values: WordValues) => string,
): Promise<PushLines | undefined> {
  if (typeof messageId !== 'string' || !/^[\da-f-]{36}$/.test(messageId)) return undefined;
  try {
    const signal = AbortSignal.timeout(PREVIEW_TIMEOUT_MS);
    const answer = await ask(`/api/v1/chat/messages/${messageId}/push-preview`, { signal });
    if (!answer.ok) return undefined;
    const { senderName: name, body, group, conversation } = (await answer.json()) as Unchecked<PushPreview>;
    if (typeof name !== 'string' || typeof body !== 'string') return undefined;
    const place = group ? (conversation as Unchecked<PushPreview['conversation']>)?.title : undefined;
    const isNamed = typeof place === 'string' && place !== '';
    const title = isNamed ? words('{name} in {conversation}', { name, conversation: place }) : name;
    return { title: cutText(title, 120), body: cutText(body, 300) };
  } catch {
    return undefined;
  }
}

/** Leaves no half of a character at the end. */
export const cutText = (text: string, length: number): string =>
  text.slice(0, length).replace(/[\ud800-\udbff]$/, '');
