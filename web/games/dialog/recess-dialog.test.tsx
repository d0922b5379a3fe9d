/*
 * Runs the whole dialog against a stubbed `fetch`, with the real providers, query cache and a
 * router in memory. The tests follow an invitation from choosing a place to the posted body and
 * the new route, then the keys that link repeated attempts, and last a conversation without other
 * players.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { MemoryRouter, useLocation } from 'react-router';
import { afterEach, expect, test, vi } from 'vitest';
import type { Conversation } from '#shared/records/chat.ts';
import type { Me } from '#shared/records/me.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { RecessDialog } from './recess-dialog.tsx';

afterEach(() => {
  // The cache is shared by all tests here, so answers of one would otherwise be served to the
  // next.
  appQueryCache.clear();
  vi.unstubAllGlobals();
});

const me = {
  user: { id: 'ann', displayName: 'Ann' },
  membership: { id: 'ann', permissions: [] },
  organizations: [],
} as unknown as Me;
const members = [{ membershipId: 'ann' }, { membershipId: 'ben', name: 'Ben' }];
const direct = { id: 'd1', kind: 'direct', title: 'Ben', members, self: false };
/**
 * Answers by path without the `/api/v1` prefix; a path that is not listed gets an empty object.
 * The sidebar has no conversations, so Ben appears as a person, and `/chat/direct` supplies the
 * conversation with him once something is sent.
 */
const answers: Readonly<Record<string, object>> = {
  '/chat/sidebar': { channels: [], direct: [], myWork: { notifications: 0 } },
  '/people': { data: [{ membershipId: 'ben', name: 'Ben', guest: false }] },
  '/recess/time': { limitMinutes: 30, leftSeconds: 61 },
  '/varno-settings': { recessGames: true, recessBreathe: false },
  '/chat/direct': direct,
};

/**
 * Prints the current route, so that a test can see where the dialog led.
 */
const Place = () => <output>{useLocation().pathname}</output>;

function openDialog(given: Partial<ComponentProps<typeof RecessDialog>>) {
  const close = vi.fn();
  render(
    <QueryClientProvider client={appQueryCache}>
      <MeProvider me={me} refresh={async () => {}}>
        <ToastProvider>
          <MemoryRouter>
            <Place />
            <RecessDialog {...given} onClose={close} />
          </MemoryRouter>
        </ToastProvider>
      </MeProvider>
    </QueryClientProvider>,
  );
  return close;
}

test('opened without a conversation, it asks where to play, and leads there', async () => {
  const posted: unknown[] = [];
  vi.stubGlobal('fetch', async (path: string, { body }: { body?: string }) => {
    const asked = path.replace('/api/v1', '');
    if (!asked.endsWith('/messages')) return Response.json(answers[asked] ?? {});
    posted.push(JSON.parse(body ?? ''));
    return Response.json({ id: 'm1', conversationId: 'd1', parentId: null });
  });
  // Opened with a game but no conversation, so the place still has to be chosen.
  const close = openDialog({ kind: 'sketch' });
  // The 61 seconds left are shown rounded up, as 2 minutes.
  expect(await screen.findByText('2 minutes of Recess left today')).toBeTruthy();
  const send = screen.getByRole<HTMLButtonElement>('button', { name: 'Send invitation' });
  // A game is chosen but no place, so `canPost` is false.
  expect(send.disabled).toBe(true);
  // The list of places depends on fetched data, and the select cannot take a value before its
  // option exists.
  await screen.findByRole('option', { name: 'Ben' });
  fireEvent.change(screen.getByLabelText('Play in'), { target: { value: 'person:ben' } });
  // It takes three, so it is not chosen any more.
  await waitFor(() => expect(screen.queryByRole('button', { name: /^Sketch/ })).toBeNull());
  // Now it is the other way round: there is a place, but the game was dropped, so `partOf` returns
  // null.
  expect(send.disabled).toBe(true);
  fireEvent.click(screen.getByRole('button', { name: 'All' }));
  fireEvent.click(screen.getByRole('button', { name: /^Chess/ }));
  expect(screen.getByText('With Ben')).toBeTruthy();
  fireEvent.click(send);
  await waitFor(() => expect(close).toHaveBeenCalled());
  // No opponent is named because only Ben can accept, and `insteadOf` is empty because nothing was
  // tried before.
  expect(posted).toEqual([
    {
      game: { kind: 'chess', opponentId: null },
      clientKey: expect.stringMatching(/^[0-9a-f]{32}$/),
      insteadOf: [],
    },
  ]);
  // The person chose the place in the dialog, so success leads to that conversation.
  expect(await screen.findByText('/app/chat/d1')).toBeTruthy();
});

test('after a lost answer another game takes the place of the first, and a break is another message', async () => {
  const sent: Attempt[] = [];
  vi.stubGlobal('fetch', async (path: string, { body }: { body?: string }) => {
    const asked = path.replace('/api/v1', '');
    if (!asked.endsWith('/messages')) return Response.json(answers[asked] ?? {});
    sent.push(JSON.parse(body ?? '') as Attempt);
    // The message is recorded but answered with an error, so the sender cannot know whether it
    // arrived.
    return Response.json({}, { status: 500 });
  });
  openDialog({ kind: 'chess', conversation: direct as unknown as Conversation });
  const press = async (name: string | RegExp, role = 'button') =>
    fireEvent.click(await screen.findByRole(role, { name }));
  const post = async (name: string) => {
    // Counted before the press, so that the wait below is for this request and not an earlier one.
    const before = sent.length;
    await press(name);
    await waitFor(() => expect(sent).toHaveLength(before + 1));
    // The dialog takes no other press before it has the answer.
    await waitFor(() => expect(screen.getByRole<HTMLButtonElement>('button', { name }).disabled).toBe(false));
  };
  await post('Send invitation');
  await press('Break', 'tab');
  await post('Post a break');
  await press('Play', 'tab');
  await press(/^Checkers/);
  await post('Send invitation');
  const [first] = sent;
  // Chess, break and checkers were sent, in that order. Checkers names the key of chess, which it
  // replaces. The break is kept under its own name, so it neither replaces chess nor is replaced.
  expect(sent.map(({ insteadOf }) => insteadOf)).toEqual([[], [], [first?.clientKey]]);
});

test('where nobody else can join, one can still breathe', async () => {
  // Every request gets the same settings, with both games and breathing switched on.
  vi.stubGlobal('fetch', async () => Response.json({ recessGames: true, recessBreathe: true }));
  // With Ann as the only member `hasPlayers` is false, so the tabs that post are left out and
  // breathing is the one that opens.
  openDialog({ conversation: { ...direct, members: members.slice(0, 1) } as unknown as Conversation });
  expect(await screen.findByRole('button', { name: 'Start breathing' })).toBeTruthy();
  expect(screen.queryByRole('button', { name: 'Send invitation' })).toBeNull();
});
