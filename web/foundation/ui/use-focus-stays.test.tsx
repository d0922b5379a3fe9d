/*
 * Removes a focused button from a card by rerendering with other props, then reads the
 * `aria-label` of whatever holds the focus. The frame element stays the same meanwhile, so its
 * listeners do too. Steps are awaited inside `act` because the hook answers in microtasks, through
 * its mutation observer and its check after a blur.
 */
import { act, render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { expect, test } from 'vitest';
import { useFocusStays } from './use-focus-stays.ts';

function Card({ asks }: { asks: boolean }) {
  const frame = useRef<HTMLElement>(null);
  useFocusStays(frame);
  return (
    <section ref={frame} tabIndex={-1} aria-label="Game">
      {asks && <button type="button">Accept draw</button>}
    </section>
  );
}

test.each<[string, (button: HTMLElement) => void, string | null]>([
  ['has the focus hands it to the card', () => {}, 'Game'],
  ['had the focus before takes it from nobody', (button) => button.blur(), null],
])('a button that goes and %s', async (_, before, focused) => {
  const { rerender } = render(<Card asks />);
  const button = screen.getByRole('button');
  button.focus();
  // After a blur the hook lets go of the button in a microtask. That has to run before the button
  // goes, or the card would still take the focus.
  await act(async () => before(button));
  await act(async () => rerender(<Card asks={false} />));
  expect(document.activeElement?.getAttribute('aria-label')).toBe(focused);
});

test('of two in one another, the inner one takes the focus, also when it came later', async () => {
  function Board({ hasPanel, asks }: { hasPanel: boolean; asks: boolean }) {
    const frame = useRef<HTMLElement>(null);
    useFocusStays(frame);
    return (
      <section ref={frame} tabIndex={-1} aria-label="Board">
        {hasPanel && <Card asks={asks} />}
      </section>
    );
  }
  // The board's observer is the older one, yet it must leave the focus to the card that came
  // later.
  const { rerender } = render(<Board hasPanel={false} asks />);
  rerender(<Board hasPanel asks />);
  screen.getByRole('button').focus();
  await act(async () => rerender(<Board hasPanel asks={false} />));
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Game');
  // The card has the focus itself by now and goes with the panel, so no inner frame is left and
  // the board takes over.
  await act(async () => rerender(<Board hasPanel={false} asks={false} />));
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Board');
});
