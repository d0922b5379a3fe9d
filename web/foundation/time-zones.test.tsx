import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { shortTimeText } from './format.ts';
import { useTimeZone } from './time-zones.ts';

/** As a message: it is not drawn anew for anything that comes after it. */
const Time = () => <time>{shortTimeText('2027-07-11T10:00:00.000Z')}</time>;
const message = <Time />;
const Page = () => (
  <main key={useTimeZone()}>
    {message}
    <textarea />
  </main>
);

test('after a flight, times that are on the page already go by the clocks there', () => {
  vi.useFakeTimers();
  vi.stubEnv('TZ', 'America/New_York');
  render(<Page />);
  const shown = () => screen.getByRole('time').textContent?.replace(/\s/, ' ');
  const box = () => screen.getByRole('textbox');
  const passMinute = () => act(() => void vi.advanceTimersByTime(MINUTE_MS));
  expect(shown()).toBe('6:00 AM');
  // In winter, the clocks of both show the same.
  for (const [zone, time] of [
    ['America/Panama', '5:00 AM'],
    ['Australia/Sydney', '8:00 PM'],
  ]) {
    // Where they sent their last message.
    box().focus();
    vi.stubEnv('TZ', zone);
    passMinute();
    expect(shown()).toBe(time);
  }
  // Whoever writes finishes that first.
  box().focus();
  fireEvent.change(box(), { target: { value: 'On my way' } });
  vi.stubEnv('TZ', 'Europe/London');
  passMinute();
  expect(shown()).toBe('8:00 PM');
  box().blur();
  passMinute();
  expect(shown()).toBe('11:00 AM');
  vi.unstubAllEnvs();
  vi.useRealTimers();
});
