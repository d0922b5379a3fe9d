/*
 * Follows a half-written message when reading its conversation again fails. Each case lets the
 * first read succeed, types some words, then switches the answer to an error and sends a live
 * event that sets off the next read. Only 404 may replace the composer with the notice of being
 * out, and the words must still be in a text box either way.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { takeLiveEvent } from '#web/foundation/live/live-events.ts';
import { conversationWith, messageWith, renderInChat } from '../testing.tsx';
import { ConversationScreen } from './conversation-screen.tsx';

const conversation = conversationWith({ private: true, can: { post: true } });
const page = { conversation, messages: [messageWith()], hasMore: false, hasNewer: false };
/**
 * Called anew for each request for messages, so a test can change the answer after the first read.
 */
let answer: () => Response;

beforeEach(() => {
  answer = () => Response.json(page);
  vi.stubGlobal('fetch', async (path: string) =>
    path.includes('/messages') ? answer() : Response.json({}, { status: 404 }),
  );
});
afterEach(() => vi.unstubAllGlobals());

test.each([
  ['was taken out is told so', 404, true],
  ['has to sign in again is not out', 401, false],
  ['asked too often is not out', 429, false],
])('whoever writes in a private channel and %s; their words stay', async (_, status, isOut) => {
  renderInChat(<ConversationScreen />);
  const box = await screen.findByPlaceholderText('Message #tea');
  fireEvent.change(box, { target: { value: 'Two sugars' } });
  answer = () => Response.json({ error: { message: 'No.' } }, { status });
  // The id has to match the one the screen was opened with, or nothing is read again.
  act(() => takeLiveEvent({ type: 'conversation', conversationId: '' }, () => {}));
  await screen.findByText(isOut ? /^You are no longer in #tea/ : 'No.');
  // Finding the box by its role works for the composer and for what takes its place.
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('Two sugars');
  expect(screen.queryByPlaceholderText('Message #tea') === null).toBe(isOut);
});
