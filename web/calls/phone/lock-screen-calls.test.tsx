/*
 * Takes one phone through the banner's states: calls off, then only the lock screen missing, then
 * put off, then due again. The pretended phone answers from a variable that changes midway, and
 * the renders share the app's query cache, so each step builds on the one before.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import type { CallAlerts, PhoneCalls } from '#web/foundation/host/phone-calls.ts';
import { pretendPhone } from '#web/foundation/host/testing.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { LockScreenCallsBanner } from './lock-screen-calls-banner.tsx';

test('a phone that shows no calls says so, and again a week after "Not now"', async () => {
  let alerts: CallAlerts = { notifications: true, calls: false, fullScreen: false };
  const openAlerts = vi.fn(async () => {});
  const calls: Partial<PhoneCalls> = { alerts: async () => alerts, openAlerts };
  pretendPhone({ calls });
  // Unmounts first, because the banner reads the stored deadline only on mounting.
  const show = () => {
    cleanup();
    render(
      <QueryClientProvider client={appQueryCache}>
        <LockScreenCallsBanner />
      </QueryClientProvider>,
    );
  };
  show();
  fireEvent.click(await screen.findByText('Turn on'));
  expect(openAlerts).toHaveBeenCalledWith('notifications');
  // Back from the phone's settings, where they did half of it.
  alerts = { notifications: true, calls: true, fullScreen: false };
  document.dispatchEvent(new Event('visibilitychange'));
  expect(await screen.findByText('Calls do not show on your lock screen')).toBeDefined();

  fireEvent.click(screen.getByLabelText('Not now'));
  show();
  expect(screen.queryByText('Allow')).toBeNull();
  // One millisecond past the seven days: the banner stays hidden only while the deadline is later
  // than now.
  vi.setSystemTime(Date.now() + 7 * DAY_MS + 1);
  show();
  expect(screen.getByText('Allow')).toBeDefined();
  vi.useRealTimers();
});
