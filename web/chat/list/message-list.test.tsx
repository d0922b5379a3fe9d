/*
 * Draws the whole message list in a chat and checks what depends on time and on whether somebody
 * is looking: the line above new messages, the button that leads to the first of them, which rows
 * are drawn again, and what is read out. Messages arrive through a setter that is taken out of a
 * small `Screen` component and called within `act`, so the list has settled before the next check.
 * Page visibility, positions, observers and timers are replaced where a test needs them, and put
 * back at its end.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import type { ChatMessage, Conversation } from '#shared/records/chat.ts';
import type { MessageSender } from '../data/use-message-sender.ts';
import { MessageJumpProvider } from '../rows/reply-context.tsx';
import { conversationWith, messageWith, renderInChat } from '../testing.tsx';
import { MessageList } from './message-list.tsx';

const sender = { parentId: null, pending: [] } as unknown as MessageSender;

/** Answers what brings another message. */
function showList(conversation: Conversation, first: readonly ChatMessage[]) {
  // Does nothing until `Screen` has been drawn, which puts the real setter here.
  let add = (_message: ChatMessage) => {};
  function Screen() {
    const [messages, setMessages] = useState(first);
    add = (message) => setMessages((old) => [...old, message]);
    return (
      <MessageJumpProvider onJump={() => {}}>
        <MessageList {...{ conversation, messages, sender }} onOpenThread={() => {}} />
      </MessageJumpProvider>
    );
  }
  renderInChat(<Screen />);
  return (message: ChatMessage) => act(() => add(message));
}

const said = (seq: number) => messageWith({ id: `m${seq}`, seq, text: `Message ${seq}` });
/** The message above which the line stands. */
const firstNew = () =>
  /Message \d/.exec(screen.queryByText('New messages')?.nextSibling?.textContent ?? '')?.[0];

test('“New messages” stands above what came while nobody looked, and above nothing else', () => {
  showList(conversationWith({ unread: 2, lastReadSeq: 1 }), [said(1), said(2), said(3)]);
  expect(firstNew()).toBe('Message 2');
  cleanup();

  // Message 3 comes while the page is visible and counts as read at once, so there is no line.
  // Message 4 comes while it is hidden and gets the line; had the read position stayed at 2, the
  // line would stand above message 3. Message 5 comes in view again and must not move it.
  const add = showList(conversationWith({ lastReadSeq: 2 }), [said(1), said(2)]);
  add(said(3));
  expect(firstNew()).toBeUndefined();
  const hidden = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  add(said(4));
  hidden.mockRestore();
  add(said(5));
  expect(firstNew()).toBe('Message 4');
});

test('the way to the first new message is there for those who have passed it, and not while it comes below', async () => {
  class Watcher {
    constructor(tell: (seen: object[]) => void) {
      // Tells only after the constructor has returned, as a real observer does not call back at
      // once either. The empty `act` further down lets this microtask run before the first check.
      queueMicrotask(() => act(() => tell([{ isIntersecting: false }])));
    }
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal('IntersectionObserver', Watcher);
  // Where the row of message 3 stands, while everything else is at 0: 900 is below the reader,
  // -900 is above.
  let top = 900;
  const place = vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (
    this: Element,
  ) {
    return new DOMRect(0, this.id === 'msg-m3' ? top : 0);
  });
  const hidden = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  showList(conversationWith({ lastReadSeq: 2 }), [said(1), said(2)])(said(3));
  await act(async () => {});
  const way = () => screen.queryByRole('button', { name: 'Jump to first new message' });
  expect(way()).toBeNull();
  top = -900;
  // Two levels above the log is the element that scrolls. Changing `top` alone tells the list
  // nothing; it measures again on this event.
  fireEvent.scroll(screen.getByRole('log').parentElement?.parentElement as Element);
  expect(way()).not.toBeNull();
  place.mockRestore();
  hidden.mockRestore();
  vi.unstubAllGlobals();
});

test('a new message draws no other row anew', () => {
  let draws = 0;
  // A getter on a copy counts how often the row is drawn, and still answers false.
  const watched = { ...messageWith({ id: 'm1' }) };
  // Only its row asks whether it is pinned.
  Object.defineProperty(watched, 'pinned', { get: () => Boolean((draws += 1) && false) });
  let add = (_message: ChatMessage) => {};

  function Screen() {
    const [messages, setMessages] = useState<readonly ChatMessage[]>([watched]);
    add = (message) => setMessages((old) => [...old, message]);
    // A new object with other numbers for each message, so the rows stay as they are only if the
    // list hands them a conversation without these numbers.
    const conversation = conversationWith({ unread: messages.length, lastReadSeq: messages.length });
    return (
      <MessageJumpProvider onJump={() => {}}>
        <MessageList {...{ conversation, messages, sender }} onOpenThread={() => {}} />
      </MessageJumpProvider>
    );
  }

  const { getAllByRole } = renderInChat(<Screen />);
  // The first drawing may read it more than once, so the later count is compared with this one and
  // not with 1.
  const before = draws;
  expect(before).toBeGreaterThan(0);
  act(() => add(messageWith({ id: 'm2', seq: 2, text: 'Two sugars?' })));
  expect(getAllByRole('listitem').at(-1)?.textContent).toContain('Two sugars?');
  expect(draws).toBe(before);
});

test('older messages that are drawn after the first ones are not read out, and new ones are', () => {
  // Holds back the timer after which the log is read out, so that the state before it can be seen.
  vi.useFakeTimers();
  showList(conversationWith(), [said(1), said(2)]);
  const log = screen.getByRole('log');
  expect(log.getAttribute('aria-live')).toBe('off');
  act(() => void vi.runOnlyPendingTimers());
  expect(log.getAttribute('aria-live')).toBe('polite');
  vi.useRealTimers();
});
