/*
 * Mounts the card under fake timers and checks what it says, which buttons it offers and what Undo
 * hands on. show() builds a hold around the faked present, wraps the card in the providers it
 * needs and returns the hold and the spies. From there time moves through pass(), and card() and
 * enabled() read the result from the page. The undo tests put a canned answer in place of fetch,
 * so the card's own request code runs up to that point.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import type { TicketHold } from '#shared/records/messages.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { HoldCard } from './hold-card.tsx';

// The clock has to be faked before show() runs, since the hold's times are worked out from
// Date.now().
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Negative numbers lie in the past: with -7 for the start and 3 for the sending, the default hold
 * has used up seven of its ten seconds.
 */
const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000).toISOString();

function show(different: Partial<TicketHold> = {}) {
  const hold: TicketHold = {
    id: 'h',
    scheduled: false,
    sendAt: inSeconds(3),
    to: 'helen@mail.example',
    cc: [],
    text: 'At ten.',
    signature: 'Ann',
    files: [],
    mine: true,
    by: { name: 'Ann' },
    draftId: null,
    then: 'done',
    at: inSeconds(-7),
    ...different,
  };
  const onRestore = vi.fn();
  render(
    <QueryClientProvider client={appQueryCache}>
      <MeProvider me={{ membership: { id: 'ann' } } as Me} refresh={async () => {}}>
        <ToastProvider>
          <HoldCard hold={hold} ticketId="t" onDone={async () => {}} onRestore={onRestore} />
        </ToastProvider>
      </MeProvider>
    </QueryClientProvider>,
  );
  // The spy is set after rendering, so calls made while the card mounts are not counted.
  return { hold, onRestore, refreshed: vi.spyOn(appQueryCache, 'invalidateQueries') };
}
/** Each second is drawn before the next one begins. */
async function pass(seconds: number) {
  // A fraction still costs a whole second: pass(0.1) enters the loop once, as 0 < 0.1, which is
  // enough to let the stubbed answers arrive.
  for (let second = 0; second < seconds; second += 1) {
    await act(() => vi.advanceTimersByTimeAsync(1000));
  }
}
const card = () => screen.getByRole('region', { name: 'Reply waiting to be sent' }).textContent;
const enabled = () =>
  screen
    .queryAllByRole<HTMLButtonElement>('button')
    .flatMap(({ disabled, textContent }) => (disabled ? [] : [textContent]));

test('the card counts down, and once the reply should have gone the ticket is read again', async () => {
  const { refreshed } = show();
  expect(card()).toContain('Sending to helen@mail.example in 3 s');
  expect(enabled()).toEqual(['Undo', 'Send now']);
  await pass(2);
  expect(card()).toContain('in 1 s');
  await pass(1);
  expect(card()).toContain('Sending to helen@mail.example now…');
  expect(enabled()).toEqual([]);
  await pass(5);
  // Eight seconds have passed, five of them since the reply was due, and nothing is read again
  // yet. The ninth second brings the one refresh.
  expect(refreshed).not.toHaveBeenCalled();
  await pass(1);
  expect(refreshed).toHaveBeenCalledOnce();
});

test('a colleague’s scheduled reply stands still, and says whose it is', async () => {
  const { refreshed } = show({ scheduled: true, mine: false, by: null, cc: ['mia@mail.example'] });
  const before = card();
  expect(before).toContain('Written by Former member');
  expect(before).toContain('Cc mia@mail.example');
  expect(enabled()).toEqual(['Change time', 'Cancel', 'Send now']);
  // The hold still has its default sendAt, three seconds ahead, so a card that counted would
  // change well within this minute.
  await pass(60);
  expect(card()).toBe(before);
  expect(refreshed).not.toHaveBeenCalled();
});

test.each([
  [null, 'Not sent. Your email is back in the reply box.'],
  ['d', 'Not sent. The draft is back.'],
])('undo gives back to the box, or to the draft, what was in the reply (%s)', async (draftId, toast) => {
  vi.stubGlobal('fetch', async () => Response.json({}));
  const { hold, onRestore } = show({ draftId });
  fireEvent.click(screen.getByRole('button', { name: 'Undo' }));
  await pass(0.1);
  // Comparing the whole list of calls proves both that it was called once and that the hold was
  // the sole argument.
  expect(onRestore.mock.calls).toEqual([[hold]]);
  expect(screen.getByRole('status').textContent).toBe(toast);
});

test('who comes too late is told, though the card goes', async () => {
  const error = { code: 'gone', message: 'This email was already sent.' };
  vi.stubGlobal('fetch', async () => Response.json({ error }, { status: 409 }));
  const { refreshed, onRestore } = show();
  fireEvent.click(screen.getByRole('button', { name: 'Undo' }));
  await pass(0.1);
  expect(screen.getByRole('status').textContent).toBe('This email was already sent.');
  expect(refreshed).toHaveBeenCalled();
  expect(onRestore).not.toHaveBeenCalled();
});
