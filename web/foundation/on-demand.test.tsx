/*
 * Shows parts made by `onDemand` while their files do not come, inside the app's error boundaries
 * and toasts. One test takes a dialog, a panel and a screen through failed fetches until the files
 * can be had; the other checks when a missing file loads the page anew. Fake timers drive the
 * waits between tries, so each step says how much time passes.
 */
import { act, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { onDemand } from './on-demand.tsx';
import { Button } from './ui/button.tsx';
import { ScreenErrorBoundary } from './ui/screen-error-boundary.tsx';
import { ToastProvider } from './ui/toasts.tsx';

let isOffline = true;
const partNamed = (name: string) =>
  onDemand<{ onClose?: () => void }>(async () => {
    // The flag is read at each try, not when the part is made, so a test can switch it midway.
    if (isOffline) throw new TypeError('Failed to fetch');
    return () => <p>{name}</p>;
  });

beforeEach(() => {
  isOffline = true;
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  document.head.replaceChildren();
});

/**
 * Goes through `act` and lets promises settle, so `wait(0)` is enough for a try that needs no
 * timer.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const shows = (text: string) => screen.queryByText(text) !== null;

function Page() {
  const [isOpen, setOpen] = useState(false);
  return (
    <ToastProvider>
      <Button onClick={() => setOpen(true)}>Open</Button>
      {isOpen && <Dialog onClose={() => setOpen(false)} />}
      <ScreenErrorBoundary instead={<p>No panel</p>}>
        <Panel />
      </ScreenErrorBoundary>
      <ScreenErrorBoundary>
        <Screen />
      </ScreenErrorBoundary>
    </ToastProvider>
  );
}
/**
 * A part that has loaded once stays loaded, so these serve a single test and the cases further
 * down make their own.
 */
const [Dialog, Panel, Screen] = ['The dialog', 'The panel', 'The screen'].map(partNamed) as [
  ReturnType<typeof partNamed>,
  ReturnType<typeof partNamed>,
  ReturnType<typeof partNamed>,
];

test('what cannot be fetched is missing alone, and there as soon as it can be; who asked for a dialog is told', async () => {
  render(<Page />);
  const press = () => act(() => screen.getByRole('button', { name: 'Open' }).click());
  await wait(0);
  expect([shows('No panel'), shows('This screen could not open')]).toEqual([true, true]);
  press();
  // The dialog's first try has failed and at 900 ms it still waits for the second. By 1100 ms that
  // one has failed too, which makes `MOST_TRIES`: the toast appears and the dialog closes.
  await wait(900);
  expect([shows('Loading…'), shows('That did not work. Try again.')]).toEqual([true, false]);
  await wait(200);
  expect([shows('Loading…'), shows('That did not work. Try again.')]).toEqual([false, true]);

  isOffline = false;
  // The event ends the wait between tries, so panel and screen come without time passing. The
  // dialog had given up and called `onClose`, so it takes another press.
  act(() => void dispatchEvent(new Event('online')));
  await wait(0);
  expect([shows('The panel'), shows('The screen'), shows('The dialog')]).toEqual([true, true, false]);
  press();
  await wait(0);
  expect(shows('The dialog')).toBe(true);
});

test.each([
  ['the version of this page', '/assets/start-1.js', 0],
  ['a newer version', '/assets/start-2.js', 1],
  ['no page for a moment', undefined, 0],
])(
  'while the server has %s, a screen whose file does not come loads the page anew: %s',
  async (_, start, times) => {
    const pageWith = (file: string) => `<script type="module" src="${file}"></script>`;
    // `isOutdated` looks for this script's path in the page that the server gives out:
    // `start-1.js` is missing from a page with `start-2.js`, and only then is there a reload.
    document.head.innerHTML = pageWith('/assets/start-1.js');
    const reload = vi.fn<() => void>();
    vi.stubGlobal('location', { href: 'http://localhost/app', reload });
    // Without `start` this is an empty 404, which does not count as another version.
    vi.stubGlobal('fetch', async () => new Response(start && pageWith(start), { status: start ? 200 : 404 }));
    const Missing = partNamed('A screen');
    render(
      <ScreenErrorBoundary>
        <Missing />
      </ScreenErrorBoundary>,
    );
    await wait(0);
    expect(reload).toHaveBeenCalledTimes(times);
  },
);
