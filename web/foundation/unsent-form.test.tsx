/*
 * Sends a form whose answers are all lost and counts the distinct keys that went with it. A failed
 * send leaves the form and its attempts in place, so time alone brings no new key; a change to a
 * form that stands at its start does.
 */
import { act, renderHook } from '@testing-library/react';
import type { PropsWithChildren } from 'react';
import { expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { ApiError } from './api.ts';
import { MeProvider } from './me.tsx';
import { useUnsentForm } from './unsent-form.tsx';

test('what was typed once more, long after an answer got lost, is another thing', async () => {
  vi.useFakeTimers();
  const keys: string[] = [];
  const lose = async ({ clientKey }: Attempt) => {
    keys.push(clientKey);
    throw new ApiError(0, 'network', 'Lost');
  };
  const wrapper = ({ children }: PropsWithChildren) => (
    <MeProvider me={{ user: {} } as Me} refresh={async () => {}}>
      {children}
    </MeProvider>
  );
  const { result } = renderHook(() => useUnsentForm('task', { title: '' }), { wrapper });
  async function send() {
    // The `catch` is attached before the timers run, so the rejection is handled. Awaiting
    // `sending` first could hang, as fake timers do not move by themselves.
    const sending = result.current.sendOnce(result.current.form, lose).catch(() => {});
    await vi.runAllTimersAsync();
    await sending;
  }
  const type = (title: string) => act(() => result.current.change({ title }));
  type('Water the plants');
  await send();
  vi.advanceTimersByTime(11 * MINUTE_MS);
  await send();
  expect(new Set(keys).size).toBe(1);
  type('');
  vi.advanceTimersByTime(11 * MINUTE_MS);
  // Emptying the title began from a filled form and forgot nothing. This change begins from the
  // start value and drops the old attempts.
  type('Water the plants');
  await send();
  expect(new Set(keys).size).toBe(2);
  vi.useRealTimers();
});
