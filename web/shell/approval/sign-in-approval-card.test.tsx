/*
 * Renders the card under fake timers and checks when it reports the request as ended. The
 * request's times lie in 2001, so the tests pass only if the card uses the span between them and
 * not the dates themselves.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { act, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { SignInApprovalCard } from './sign-in-approval-card.tsx';

/**
 * Date.UTC carries seconds over into minutes, so 120 gives two minutes past midnight.
 */
const at = (seconds: number) => new Date(Date.UTC(2001, 0, 1, 0, 0, seconds)).toISOString();
const show = (seconds: number) =>
  render(
    <QueryClientProvider client={appQueryCache}>
      <SignInApprovalCard
        approval={{ id: 'a', device: 'Chrome', choices: [17], createdAt: at(0), expiresAt: at(seconds) }}
      />
    </QueryClientProvider>,
  );
const hasEnded = () => screen.queryByText(/^This sign-in request has ended/) !== null;

test('a question lasts as long as the server gave it, whatever this device’s clock says', () => {
  vi.useFakeTimers();
  // After 119 of 120 seconds the number can still be tapped; one second more reaches the deadline.
  show(120);
  act(() => void vi.advanceTimersByTime(119_000));
  expect(hasEnded()).toBe(false);
  expect(screen.getByRole('button', { name: '17' })).toBeTruthy();
  act(() => void vi.advanceTimersByTime(1000));
  expect(hasEnded()).toBe(true);
});

test('one that has no time left is over from the beginning', () => {
  // Both times are equal here, so the first render already shows the end, before any timer has
  // run.
  show(0);
  expect(hasEnded()).toBe(true);
});
