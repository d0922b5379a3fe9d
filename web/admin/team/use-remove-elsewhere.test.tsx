/*
 * Drives the removal hook through a small component, with a faked fetch and a faked clock. Each
 * test sets what the server would say of the removals, ticks apps, presses the button and moves
 * the clock on to the next check. The recorded requests then show what was asked and how often,
 * and the toasts show what the user was told.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ElsewhereRemoval } from '#shared/records/team.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { useRemoveElsewhere } from './use-remove-elsewhere.tsx';

/**
 * Builds an app that can be ticked unless the second argument says otherwise.
 */
const app = (product: string, more = {}) => ({
  product,
  orgId: 'o1',
  app: product,
  orgName: null,
  canRemove: true,
  pending: false,
  ...more,
});
/**
 * Two apps that get a checkbox and one for each reason to get a sentence instead.
 */
const apps = [app('Books'), app('CRM'), app('Old', { canRemove: false }), app('Asked', { pending: true })];

/**
 * What the server answers about removals. It must be set before the button is pressed, because the
 * answer to the request is built from it too.
 */
let removals: ElsewhereRemoval[] = [];
let asked: string[] = [];
beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  // Each request is kept as the last part of its path and its body, such as "remove-elsewhere
  // {...}", so the tests can compare plain strings.
  vi.stubGlobal('fetch', async (path: string, { body }: { body?: string }) => {
    asked.push(`${path.split('/').at(-1)} ${body ?? ''}`.trim());
    // The path of the removal request ends in "elsewhere" too, so it has to be ruled out here.
    if (path.endsWith('elsewhere') && !path.endsWith('remove-elsewhere')) return Response.json({ apps });
    if (path.endsWith('status')) return Response.json({ removals });
    return Response.json({ requested: removals.map(({ id, app }) => ({ id, app })) });
  });
});
// The query cache is shared by the whole module, so it is emptied to keep one test's apps out of
// the next.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  appQueryCache.clear();
});

const checks = () => asked.filter((request) => request.startsWith('status')).length;
/**
 * The async form lets promises settle between timers, and act lets React render what came of them.
 * With 0 it only flushes what is already due.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

function Question() {
  const { choice, send } = useRemoveElsewhere({ id: 'm1', displayName: 'Ben' });
  return (
    <>
      {choice}
      <button type="button" onClick={() => void send()}>
        Remove
      </button>
    </>
  );
}

async function removeFrom(...labels: string[]) {
  const page = render(
    <QueryClientProvider client={appQueryCache}>
      <ToastProvider>
        <Question />
      </ToastProvider>
    </QueryClientProvider>,
  );
  // The checkboxes exist only once the faked list of apps has been answered.
  await pass(0);
  for (const label of labels) fireEvent.click(screen.getByLabelText(`Also remove them from ${label}`));
  fireEvent.click(screen.getByText('Remove'));
  await pass(0);
  return page;
}

test('only ticked apps that can be asked are, and each answer is told once', async () => {
  removals = [
    { id: 'r1', app: 'Books', status: 'pending' },
    { id: 'r2', app: 'CRM', status: 'pending' },
  ];
  await removeFrom('Books', 'CRM');
  expect(screen.getAllByRole('checkbox')).toHaveLength(2);
  expect(screen.getByText('Old: remove them there yourself.')).toBeTruthy();
  expect(screen.getByText('Asked: already asked to remove them.')).toBeTruthy();
  const targets = ['Books', 'CRM'].map((product) => ({ product, orgId: 'o1' }));
  expect(asked).toContain(`remove-elsewhere ${JSON.stringify({ targets })}`);
  expect(screen.getByText('Asked Books and CRM to remove Ben')).toBeTruthy();

  removals = [
    { id: 'r1', app: 'Books', status: 'removed' },
    { id: 'r2', app: 'CRM', status: 'pending' },
  ];
  // The first check comes 2000 ms after the request and finds Books done and CRM still open.
  await pass(2000);
  expect(screen.getAllByText('Ben is removed from Books too')).toHaveLength(1);
  removals = [
    { id: 'r1', app: 'Books', status: 'removed' },
    { id: 'r2', app: 'CRM', status: 'refused', reason: 'last_owner' },
  ];
  // The second check sees Books as removed again, but its toast must not be repeated.
  await pass(3000);
  expect(screen.getAllByText('Ben is removed from Books too')).toHaveLength(1);
  expect(screen.getByText('Ben is still in CRM: they are its only Owner')).toBeTruthy();
  // Both answers are in after two checks, so another minute brings no third.
  await pass(60_000);
  expect(checks()).toBe(2);
});

test('nobody waits for ever for an app that never answers, or once the page is left', async () => {
  removals = [{ id: 'r1', app: 'Books', status: 'pending' }];
  const page = await removeFrom('Books');
  // Ten minutes are far more than needed: the fortieth check comes at 2000 + 39 × 3000 = 119,000
  // ms.
  await pass(10 * 60_000);
  expect(checks()).toBe(40);
  page.unmount();
  const next = await removeFrom('Books');
  // One check of the second round runs before the page goes. The count carries on from 40, so 41
  // proves that the pending timer asked nothing afterwards.
  await pass(2000);
  next.unmount();
  await pass(60_000);
  expect(checks()).toBe(41);
});
