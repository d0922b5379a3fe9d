/*
 * Checks which items the settings menu and the message menu offer, depending on rights, kind and
 * state, and that a failed save is reported. The tables render one menu per row, open it through
 * its button and compare the whole list of texts, so a missing, extra or misplaced item fails the
 * row.
 */
import { fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { MessageActions } from '../rows/message-actions.tsx';
import { conversationWith, messageWith, renderInChat } from '../testing.tsx';
import { SettingsMenu } from './settings-menu.tsx';

const nothing = () => {};

/**
 * Opens the menu behind the named button and gives the texts of its items in the order of the
 * page. The selector matches the start of the role, so that it finds plain items and the
 * menuitemradio levels alike. An item with aria-disabled gets " (off)" added; this relies on the
 * menu leaving the attribute out when the item is on, since the text "false" would count as set
 * too.
 */
function openMenu(name: string): string[] {
  fireEvent.click(screen.getByRole('button', { name }));
  const items = [...screen.getByRole('menu').querySelectorAll('[role^=menuitem]')];
  return items.map((item) => item.textContent + (item.ariaDisabled ? ' (off)' : ''));
}

const LEVELS = ['All new messages', 'Only @mentions', 'Mute (mentions still reach you)'];
/**
 * The same rule serves two rows: a member sees the three levels as off, a manager does not.
 */
const locked = { level: 'all', locked: true } as const;

test.each([
  ['a member', {}, [...LEVELS, 'Leave #tea']],
  [
    'its manager',
    { can: { manage: true, addMembers: true } },
    [...LEVELS, 'Notifications for everyone', 'Add people', 'Edit channel', 'Leave #tea'],
  ],
  [
    'a member, with a locked level',
    { rule: locked },
    [...LEVELS.map((level) => `${level} (off)`), 'Leave #tea'],
  ],
  [
    'a manager, with a locked level',
    { rule: locked, can: { manage: true } },
    [...LEVELS, 'Notifications for everyone', 'Edit channel', 'Leave #tea'],
  ],
  ['a group', { kind: 'group', can: { addMembers: true } }, [LEVELS[0], LEVELS[2], 'Add people']],
  ['notes to self', { kind: 'direct', self: true, can: { addMembers: true } }, [LEVELS[0], LEVELS[2]]],
] as const)('the settings of a conversation, for %s', (_, conversation, items) => {
  renderInChat(
    <SettingsMenu conversation={conversationWith(conversation)} onOpen={nothing} onPanel={nothing} />,
  );
  expect(openMenu('Conversation settings')).toEqual(['Search in this conversation', ...items]);
});

/**
 * The right to post is what brings "Reply in thread", except in a ticket’s discussion; "Reply" is
 * expected in all four rows.
 */
const post = { can: { post: true } };
const answers = ['Reply', 'Reply in thread'];

test.each([
  [
    'one’s own',
    { can: { pin: true, edit: true, delete: true } },
    post,
    [...answers, 'Save for later', 'Pin to this conversation', 'Forward', 'Edit', 'Delete'],
  ],
  [
    'a colleague’s, saved and pinned',
    { saved: true, pinned: true, can: { pin: true, makeTicket: true } },
    post,
    [...answers, 'Remove from saved', 'Unpin', 'Forward', 'Create a ticket from this'],
  ],
  ['one in a ticket’s discussion', {}, { ...post, kind: 'ticket' }, ['Reply', 'Save for later', 'Forward']],
  ['one where nobody can write', {}, {}, ['Reply', 'Save for later', 'Forward']],
] as const)('the actions of a message: %s', (_, message, conversation, items) => {
  renderInChat(
    <MessageActions
      message={messageWith(message)}
      conversation={conversationWith(conversation)}
      onEdit={nothing}
      onReply={nothing}
      onOpenThread={nothing}
    />,
  );
  expect(openMenu('More actions')).toEqual(items);
});

test('a level that was not saved is told', async () => {
  // The server’s answer is replaced by a failure whose message appears nowhere else, so finding
  // that text proves it came from the response.
  vi.stubGlobal('fetch', async () =>
    Response.json({ error: { message: 'The kettle is broken.' } }, { status: 500 }),
  );
  renderInChat(<SettingsMenu conversation={conversationWith()} onOpen={nothing} onPanel={nothing} />);
  openMenu('Conversation settings');
  // Mute has to differ from the level the conversation starts with, because a click on the chosen
  // level sends nothing.
  fireEvent.click(screen.getByRole('menuitemradio', { name: /^Mute/ }));
  await screen.findByText('The kettle is broken.');
  vi.unstubAllGlobals();
});
