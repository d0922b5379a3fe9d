/*
 * Drives the consent dialog through the app's own query cache, with `fetch` replaced, and checks
 * what runs again after a refusal. A refused query or action fails in that cache, the dialog hears
 * of it, and Allow sends the consent and then repeats what was refused first. Each test starts
 * with an emptied cache, a server that consents and a dialog that is already mounted.
 */
import { MutationObserver, QueryClientProvider } from '@tanstack/react-query';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { ApiError } from '#web/foundation/api.ts';
import { askQimoConsent } from '#web/foundation/qimo-consent.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { QimoConsentDialog } from './qimo-consent-dialog.tsx';

const refusal = new ApiError(403, 'forbidden', 'Not allowed yet.', ['qimo_consent']);
const server = vi.spyOn(globalThis, 'fetch');

const show = () =>
  render(
    <QueryClientProvider client={appQueryCache}>
      <QimoConsentDialog />
    </QueryClientProvider>,
  );

beforeEach(() => {
  appQueryCache.clear();
  server.mockReset().mockImplementation(() => Promise.resolve(Response.json({ consented: true })));
  show();
});

const isAsking = () => screen.queryByRole('dialog') !== null;
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
/**
 * The same name gives the same key, so a second `read` is a second failure of one query. The error
 * is swallowed because the dialog learns of it from the cache.
 */
const reading = (name: string) => {
  const queryFn = vi.fn(() => Promise.reject(refusal));
  return {
    queryFn,
    read: () => appQueryCache.fetchQuery({ queryKey: [name as 'varno'], queryFn }).catch(() => {}),
  };
};

test('an action that was refused runs again once it is allowed, and only the first of several', async () => {
  const act = vi.fn<(what: string) => Promise<string>>().mockRejectedValue(refusal);
  const observe = () => new MutationObserver(appQueryCache, { mutationFn: act });
  await observe()
    .mutate('first')
    .catch(() => {});
  await observe()
    .mutate('second')
    .catch(() => {});
  await vi.waitFor(() => expect(isAsking()).toBe(true));
  // The question stays when its answer gets lost.
  server.mockRejectedValueOnce(new TypeError('offline'));
  press('Allow');
  expect((await screen.findByRole('alert')).textContent).toContain('Check your connection');
  // From here the action succeeds. It has not been repeated yet, since the first Allow never
  // reached the server.
  act.mockResolvedValue('done');
  press('Allow');
  await vi.waitFor(() => expect(isAsking()).toBe(false));
  // 'second' is not repeated: while one refusal is open, the dialog keeps it and drops those that
  // follow.
  await vi.waitFor(() => expect(act.mock.calls.map(([what]) => what)).toEqual(['first', 'second', 'first']));
});

test('after a no, pages that only read do not ask again, and actions do', async () => {
  const { read, queryFn } = reading('suggestions');
  await read();
  await vi.waitFor(() => expect(isAsking()).toBe(true));
  press('Cancel');
  await read();
  // The query failed twice, but the second failure opened nothing, as Cancel sets a flag that
  // queries heed and actions do not.
  expect([isAsking(), queryFn.mock.calls.length]).toEqual([false, 2]);
  const runAgain = vi.fn();
  expect(askQimoConsent(new ApiError(403, 'forbidden', 'Not yours.'), runAgain)).toBe(false);
  expect(askQimoConsent(refusal, runAgain)).toBe(true);
  await vi.waitFor(() => expect(isAsking()).toBe(true));
  press('Allow');
  await vi.waitFor(() => expect(runAgain).toHaveBeenCalledTimes(1));
});

test('what was pressed before the page had the question is asked about, too', async () => {
  // Takes down the dialog from `beforeEach`, so that the action fails while none listens. The next
  // one finds it among the mutations still in the cache.
  cleanup();
  const act = vi.fn(() => Promise.reject(refusal));
  await new MutationObserver(appQueryCache, { mutationFn: act }).mutate().catch(() => {});
  show();
  await vi.waitFor(() => expect(isAsking()).toBe(true));
  press('Allow');
  // The repeat is refused as well. It stays at two calls because an action that was run again is
  // not asked about a second time.
  await vi.waitFor(() => expect(act).toHaveBeenCalledTimes(2));
});
