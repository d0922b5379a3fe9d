/*
 * Draws a page that throws on demand inside the boundary, and checks what brings it back and what
 * reaches the console.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ScreenErrorBoundary } from './screen-error-boundary.tsx';

const log = vi.fn<(...parts: unknown[]) => void>();
beforeEach(() => vi.spyOn(console, 'error').mockImplementation(log));
afterEach(() => {
  vi.restoreAllMocks();
  log.mockReset();
});

/**
 * Each test sets this before it renders, since the one before leaves it false.
 */
let isBroken = true;
function Page() {
  if (isBroken) throw new RangeError('Dear Ms Ashworth, your password is…');
  return <p>The page</p>;
}
const open = (resetKey?: string) => (
  <ScreenErrorBoundary {...(resetKey !== undefined && { resetKey })}>
    <Page />
  </ScreenErrorBoundary>
);
const shown = () => screen.queryByText('The page') !== null;
/**
 * React reports a caught error on the console by itself, which would add to the one call that the
 * test counts.
 */
const silent = { onCaughtError: () => {} };

test('a failed screen is tried anew at the next path, and the log keeps what people wrote to itself', () => {
  isBroken = true;
  const { rerender } = render(open('/a'), silent);
  expect(screen.getByRole('alert').textContent).toContain('This screen could not open');
  expect(log).toHaveBeenCalledExactlyOnceWith('[screen]', 'RangeError', expect.stringMatching(/^at Page/));

  isBroken = false;
  // The page would work by now, but the key is still `/a`, so the failed state stays until `/b`
  // differs from it.
  rerender(open('/a'));
  expect(shown()).toBe(false);
  rerender(open('/b'));
  expect(shown()).toBe(true);
});

test('without a path it waits for the next move in the history', () => {
  isBroken = true;
  render(open(), silent);
  isBroken = false;
  fireEvent.popState(window);
  expect(shown()).toBe(true);
});
