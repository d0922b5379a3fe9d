/*
 * Checks that the reply bar follows a message that changes after Reply was clicked. List and bar
 * stand under one provider, and the bar gets no props, so the test changes only the list's
 * messages and then reads the bar.
 */
import { act, fireEvent } from '@testing-library/react';
import { useState } from 'react';
import { expect, test } from 'vitest';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { MessageSender } from '../data/use-message-sender.ts';
import { MessageList } from '../list/message-list.tsx';
import { MessageJumpProvider } from '../rows/reply-context.tsx';
import { conversationWith, messageWith, renderInChat } from '../testing.tsx';
import { ReplyingBar } from './replying-bar.tsx';

test('the words of a message that somebody deletes do not stay above the answer to it', () => {
  const secret = messageWith({ id: 'm1', text: 'My password is tulip' });
  const sender = { parentId: null, pending: [] } as unknown as MessageSender;
  // Does nothing until `Screen` has rendered and put its state setter here, so it can be called
  // only after `renderInChat`.
  let show = (_messages: readonly ChatMessage[]) => {};
  function Screen() {
    const [messages, setMessages] = useState<readonly ChatMessage[]>([secret]);
    show = setMessages;
    return (
      <MessageJumpProvider onJump={() => {}}>
        <MessageList conversation={conversationWith({ can: { post: true } })} {...{ messages, sender }} />
        <ReplyingBar />
      </MessageJumpProvider>
    );
  }
  const { getAllByRole, getByRole, getByText } = renderInChat(<Screen />);
  fireEvent.pointerEnter(getAllByRole('listitem').at(-1) as HTMLElement);
  fireEvent.click(getByRole('button', { name: 'Reply' }));
  // A function, so that each `expect` reads the page as it is then and not as it was before the
  // deletion.
  const bar = () => getByText('Replying to Ben').parentElement?.textContent;
  expect(bar()).toContain('tulip');
  // The id stays the same, so this is the quoted message in a new state and not another one.
  act(() => show([{ ...secret, deleted: true, text: '' }]));
  expect(bar()).toContain('Original message deleted');
  expect(bar()).not.toContain('tulip');
});
