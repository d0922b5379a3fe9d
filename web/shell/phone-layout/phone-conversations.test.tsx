import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen, within } from '@testing-library/react';
import { type ComponentProps, type ReactNode, useState } from 'react';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ChatSidebar, Conversation } from '#shared/records/chat.ts';
import type { Me } from '#shared/records/me.ts';
import type { ArchiveForEveryone } from '#web/chat/channels/archive.tsx';
import type { SwipeRow } from '#web/chat/channels/swipe-row.tsx';
import { MeProvider } from '#web/foundation/me.tsx';
import { PhoneConversations } from './phone-conversations.tsx';

/**
 * vi.mock factories are lifted above the imports, so the spies they use must be hoisted too, or
 * they would be read before they exist.
 */
const { archived, edited } = vi.hoisted(() => ({ archived: vi.fn(), edited: vi.fn() }));

vi.mock('#web/chat/channels/swipe-row.tsx', () => ({
  // The button exists only when onArchive is passed, so its absence shows that a row may not be
  // archived.
  SwipeRow: ({ label, onArchive, children }: ComponentProps<typeof SwipeRow>) => (
    <div>
      {children}
      {onArchive && (
        <button type="button" onClick={onArchive}>
          Archive {label}
        </button>
      )}
    </div>
  ),
}));
vi.mock('#web/chat/channels/archive.tsx', () => ({
  // Keeps real state so that the list rerenders as in use: ask begins a choice with one id, toggle
  // changes it, and null ends it.
  useArchiveForEveryone: (): Partial<ArchiveForEveryone> => {
    const [ids, setIds] = useState<readonly string[] | null>(null);
    return {
      ask: ({ id }) => setIds([id]),
      picking: ids && {
        ids,
        // From ['tea'], toggling on-call gives ['tea', 'on-call']; toggling tea again gives an
        // empty list, not null, so choosing goes on.
        toggle: ({ id }) => setIds(ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]),
        done: () => setIds(null),
        archive: () => archived(ids),
      },
    };
  },
}));
vi.mock('../frame/dialogs.tsx', () => ({ openDialog: edited }));

/**
 * The id equals the title, so expectations can name channels directly. The cast lets the record
 * leave out fields the list does not need here.
 */
const channel = (title: string, more: Partial<Conversation> = {}) =>
  ({
    id: title,
    title,
    kind: 'channel',
    unread: 0,
    members: [],
    notify: 'all',
    can: { manage: true },
    ...more,
  }) as unknown as Conversation;

/**
 * The group names 'gone', which matches no channel and must yield no row. The board channel lacks
 * the manage right, and tea and board belong to no group.
 */
const side: ChatSidebar = {
  channels: [
    channel('on-call'),
    channel('vans', { unread: 3 }),
    channel('tea'),
    channel('board', { can: {} as never }),
  ],
  direct: [],
  groups: [
    { id: 'field', name: 'Field work', conversationIds: ['on-call', 'vans', 'gone'] },
    { id: 'new', name: 'New', conversationIds: [] },
  ],
  myWork: { notifications: 0 },
};

function open(): void {
  const wrapper = ({ children }: { children: ReactNode }) => (
    <QueryClientProvider client={new QueryClient()}>
      <MemoryRouter>
        <MeProvider me={{ membership: { id: 'me' } } as Me} refresh={async () => {}}>
          {children}
        </MeProvider>
      </MemoryRouter>
    </QueryClientProvider>
  );
  render(<PhoneConversations side={side} />, { wrapper });
}

/**
 * Works for sections that fold, since only their heading holds a button.
 */
const section = (name: string) =>
  within(screen.getByRole('button', { name }).closest('section') as HTMLElement);
const rowsOf = (name: string) =>
  section(name)
    .queryAllByRole('link')
    .map(({ textContent }) => textContent);

// Folds are kept in localStorage; left over from the first test, they would hide the tea and
// on-call rows the second one presses.
beforeEach(() => localStorage.clear());

test('a folded group still shows what is unread, and stays folded', () => {
  open();
  // 'vans3' is the title followed by its unread badge; a count of 0 adds nothing.
  expect(rowsOf('Field work')).toEqual(['on-call', 'vans3']);
  expect(rowsOf('Other channels')).toEqual(['tea', 'board', 'Browse or add channels']);
  fireEvent.click(screen.getByRole('button', { name: 'Field work' }));
  fireEvent.click(screen.getByRole('button', { name: 'Other channels' }));
  // Folding the group keeps vans for its 3 unread, while folding the other channels empties that
  // section, its browse link included.
  expect([rowsOf('Field work'), rowsOf('Other channels')]).toEqual([['vans3'], []]);
  expect(JSON.parse(localStorage.getItem('varno.phone.folded') ?? '')).toEqual({
    'g:field': true,
    channels: true,
  });

  fireEvent.click(section('New').getByRole('button', { name: 'Add channels' }));
  expect(edited).toHaveBeenCalledWith({ name: 'channelGroup', groupId: 'new' });
});

test('several channels are chosen and archived together', () => {
  open();
  expect(screen.queryByRole('button', { name: 'Archive #board' })).toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Archive #tea' }));
  const bar = within(screen.getByRole('toolbar', { name: 'Channels to archive' }));
  // Once choosing has begun, the manageable channels are tick boxes rather than links.
  fireEvent.click(screen.getByRole('checkbox', { name: 'on-call' }));
  expect(bar.getByText('2 chosen')).toBeTruthy();
  fireEvent.click(bar.getByRole('button', { name: 'Archive' }));
  // The ids come in the order they were chosen, not in the order of the list.
  expect(archived).toHaveBeenCalledWith(['tea', 'on-call']);
  fireEvent.click(bar.getByRole('button', { name: 'Stop choosing' }));
  expect(screen.queryByRole('checkbox')).toBeNull();
});
