/*
 * Runs the dialog for sending later against a frozen clock in a night when local times repeat. The
 * tests follow a time from a quick button or the `at` prop through the field to what `onChoose`
 * receives. They also cover a time that runs out while the dialog is open, a changed message, and
 * a device whose clock differs from the server's.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { hearServerClock } from '../server-clock.ts';
import { SendLaterDialog } from './send-later-dialog.tsx';

// The clocks in London go back in this night: a quarter to two comes twice, and this is the first one.
const NOW = new Date('2026-10-25T00:45:30Z');

beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/London');
  // The clock stands still until a test moves it, so the sums below are exact to the second.
  vi.useFakeTimers({ now: NOW });
  return () => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
  };
});

function showDialog(props: { text?: string; at?: string } = {}) {
  const onChoose = vi.fn();
  const onClose = vi.fn();
  render(<SendLaterDialog open {...{ onChoose, onClose }} {...props} />);
  return { onChoose, onClose };
}
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>('button', { name });
const field = () => screen.getByLabelText<HTMLInputElement>('Or pick a date and time');

test('an hour later is an hour later, also when the clocks go back', () => {
  const { onChoose } = showDialog();
  expect(button('Schedule').disabled).toBe(true);
  fireEvent.click(button('In 1 hour'));
  // The field shows the same quarter to two that the clock shows now. Read back from this text,
  // the time could become the first one, 00:45Z; the expected 01:45Z shows that the date itself is
  // kept.
  expect(field().value).toBe('2026-10-25T01:45');
  fireEvent.click(button('Schedule'));
  expect(onChoose.mock.calls).toEqual([['2026-10-25T01:45:00.000Z', undefined]]);
});

test('a time that has passed meanwhile is not sent', () => {
  const { onChoose } = showDialog({ at: '2026-10-25T00:47:00Z' });
  expect(screen.queryByRole('alert')).toBeNull();
  // 00:47:00 was 90 seconds ahead when the dialog opened and is 59 seconds ahead now, one too few.
  // The button is still enabled, so the check on pressing has to catch it.
  vi.setSystemTime('2026-10-25T00:46:01Z');
  fireEvent.click(button('Schedule'));
  expect(onChoose).not.toHaveBeenCalled();
  expect(screen.getByRole('alert').textContent).toBe(
    'Choose a time from a minute from now to 90 days ahead.',
  );
});

test('a changed message is handed on, and not dropped without a question', () => {
  const { onChoose, onClose } = showDialog({ text: 'Hello', at: '2026-10-26T09:00:00Z' });
  const message = screen.getByLabelText('Message');
  fireEvent.change(message, { target: { value: ' ' } });
  expect(button('Schedule').disabled).toBe(true);
  fireEvent.change(message, { target: { value: 'Hello Ann ' } });
  fireEvent.click(button('Close'));
  // The message differs from the one passed in, so closing has to ask first and `onClose` must
  // wait.
  expect(onClose).not.toHaveBeenCalled();
  fireEvent.click(button('Schedule'));
  expect(onChoose.mock.calls).toEqual([['2026-10-26T09:00:00.000Z', 'Hello Ann']]);
});

test('where the device’s clock is two hours slow, it is sent by the server’s', () => {
  hearServerClock({ now: '2026-10-25T02:45:30.000Z' });
  const { onChoose } = showDialog();
  fireEvent.click(button('In 1 hour'));
  fireEvent.click(button('Schedule'));
  // The server's 02:45:30 plus an hour is 03:45:30, cut to the whole minute.
  expect(onChoose.mock.calls).toEqual([['2026-10-25T03:45:00.000Z', undefined]]);
  // Brings the server's clock level with the device's again, so that the two hours do not carry
  // over into other tests.
  hearServerClock({ now: NOW.toISOString() });
});
