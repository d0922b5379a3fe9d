import { act } from '@testing-library/react';
import { useState } from 'react';
import { expect, test } from 'vitest';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { MessageSender } from '../data/use-message-sender.ts';
import { MessageJumpProvider } from '../rows/reply-context.tsx';
import { conversationWith, messageWith, renderInChat } from '../testing.tsx';
import { MessageList } from './message-list.tsx';

const sender = { parentId: null, pending: [] } as unknown as MessageSender;

test('a new message draws no other row anew', () => {
  let draws = 0;
  const watched = { ...messageWith({ id: 'm1' }) };
  // Only its row asks whether it is pinned.
  Object.defineProperty(watched, 'pinned', { get: () => Boolean((draws += 1) && false) });
  let add = (_message: ChatMessage) => {};

  function Screen() {
    const [messages, setMessages] = useState<readonly ChatMessage[]>([watched]);
    add = (message) => setMessages((old) => [...old, message]);
    const conversation = conversationWith({ unread: messages.length, lastReadSeq: messages.length });
    return (
      <MessageJumpProvider onJump={() => {}}>
        <MessageList {...{ conversation, messages, sender }} onOpenThread={() => {}} />
      </MessageJumpProvider>
    );
  }

  const { getAllByRole } = renderInChat(<Screen />);
  const before = draws;
  expect(before).toBeGreaterThan(0);
  act(() => add(messageWith({ id: 'm2', seq: 2, text: 'Two sugars?' })));
  expect(getAllByRole('listitem').at(-1)?.textContent).toContain('Two sugars?');
  expect(draws).toBe(before);
});
