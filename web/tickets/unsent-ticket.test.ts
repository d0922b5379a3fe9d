/*
 * Checks that a subject filled in on opening does not count as begun, while written details do.
 */
import { expect, test } from 'vitest';
import { isBegun, NOTHING, ticketStore } from './unsent-ticket.ts';

test('a ticket that was only opened is not one that somebody began', () => {
  const store = ticketStore('new-ticket.ann');
  const states = [isBegun(store.get(), '')];
  // A new object, so isBegun has to compare contents here.
  store.set({ ...NOTHING, subject: 'From the CRM' });
  states.push(isBegun(store.get(), 'From the CRM'));
  store.set((written) => ({ ...written, details: 'They called' }));
  states.push(isBegun(store.get(), 'From the CRM'));
  expect(states).toEqual([false, false, true]);
});
