/*
 * Renders the thread notice for an internal conversation, one with two guests and notes to self,
 * and checks that the text contains the sentence expected for each.
 */
import { expect, test } from 'vitest';
import { conversationWith, renderInChat } from '../testing.tsx';
import { ThreadAudience } from './audience.tsx';

test.each([
  [{}, 'Reply in thread · only your team sees this'],
  [{ guests: 2 }, 'Reply in thread · 2 guests from outside your company can read this'],
  [{ kind: 'direct', self: true }, 'Only you can see this'],
] as const)('who reads a thread: %j', (conversation, text) => {
  const { container } = renderInChat(<ThreadAudience conversation={conversationWith(conversation)} />);
  expect(container.textContent).toContain(text);
});
