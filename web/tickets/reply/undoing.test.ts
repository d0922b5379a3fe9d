/*
 * Checks, with `fetch` stubbed, that a hold which was finished once is not kept as open when
 * somebody asks for it again.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { TicketHold } from '#shared/records/messages.ts';
import { askUndo, finishUndo, isOpenUndo, undoingStore } from './undoing.ts';

afterEach(() => vi.unstubAllGlobals());

test('an undo that another window still offers brings no words a second time', async () => {
  vi.stubGlobal('fetch', async () => Response.json({}));
  const store = undoingStore('ann', 't');
  const hold = { id: 'h', text: 'At ten.' } as TicketHold;
  await askUndo(store, 't', hold);
  expect(isOpenUndo(store, hold)).toBe(true);
  finishUndo(store, hold);
  // The request goes out again, but the remembered id keeps the hold out of the store.
  await askUndo(store, 't', hold);
  expect(isOpenUndo(store, hold)).toBe(false);
});
