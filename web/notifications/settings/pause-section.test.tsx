/*
 * Checks that a pause is counted from the server's clock and not the device's, by rendering the
 * section with a bare `value` and a mocked `change`.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { hearServerClock } from '#web/foundation/server-clock.ts';
import { PauseSection } from './pause-section.tsx';
import type { SettingsController } from './use-notification-settings.ts';

test('an hour’s pause lasts an hour where the device’s clock is two hours wrong', () => {
  const there = Date.now() - 2 * HOUR_MS;
  hearServerClock({ now: new Date(there).toISOString() });
  const change = vi.fn<SettingsController['change']>();
  render(<PauseSection {...({ value: { pausedUntil: null }, change } as unknown as SettingsController)} />);
  fireEvent.click(screen.getByRole('button', { name: '1 hour' }));
  // By the device's clock this moment is already an hour past: the server's time plus one hour,
  // give or take a minute.
  const until = Date.parse(change.mock.calls[0]?.[0].pausedUntil ?? '');
  expect(Math.abs(until - (there + HOUR_MS))).toBeLessThan(HOUR_MS / 60);
});
