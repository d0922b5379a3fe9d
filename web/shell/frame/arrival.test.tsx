/*
 * Tests where `useArrival` puts the focus as the path changes, with a small frame whose search
 * field stands outside `main`. Rerendering with another `path` plays the part of navigation.
 */
import { act, render, screen } from '@testing-library/react';
import { type ReactNode, useRef } from 'react';
import { expect, test, vi } from 'vitest';
import { useArrival } from './arrival.ts';

function Frame({ path, children }: { path: string; children: ReactNode }) {
  const main = useRef<HTMLElement>(null);
  useArrival(path, main);
  return (
    <>
      <input aria-label="Search" />
      <main ref={main}>{children}</main>
    </>
  );
}
const heading = (name: string) => <h1 tabIndex={-1}>{name}</h1>;
const inFocus = () =>
  document.activeElement?.textContent || document.activeElement?.getAttribute('aria-label');
/**
 * Mutation observers report in a microtask, so the late heading gets its focus only after this
 * wait.
 */
const settle = () => act(() => Promise.resolve());

test('the heading has the focus at each new path, also when its page comes late', async () => {
  const toTop = vi.spyOn(window, 'scrollTo').mockImplementation(() => {});
  const { rerender } = render(<Frame path="/inbox">{heading('Inbox')}</Frame>);
  // The first path counts as already shown, so nothing is focused on mount.
  expect(document.activeElement).toBe(document.body);

  rerender(<Frame path="/team">{heading('Team')}</Frame>);
  expect(inFocus()).toBe('Team');
  expect(toTop).toHaveBeenCalledWith(0, 0);

  rerender(<Frame path="/help">Loading…</Frame>);
  rerender(<Frame path="/help">{heading('Help')}</Frame>);
  await settle();
  expect(inFocus()).toBe('Help');

  rerender(<Frame path="/search">Loading…</Frame>);
  // Focus that moves elsewhere while the page loads ends the wait for its heading, so `Results`
  // must not take it away.
  screen.getByLabelText('Search').focus();
  rerender(<Frame path="/search">{heading('Results')}</Frame>);
  await settle();
  expect(inFocus()).toBe('Search');
});
