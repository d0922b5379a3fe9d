/*
 * Clicks and keys go through a real RadialMenu, whose focus and menu role are then read from the
 * page, and ringPlace is checked on its own with plain numbers. The menu takes its open state from
 * outside, so a small holder keeps that state and also catches keys that get past the ring. The
 * first test is one long sequence: each step starts from the focus that the step before it left.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { RadialMenu, ringPlace } from './radial-menu.tsx';

const items = ['Arrow', 'Line', 'Rectangle', 'Circle'].map((label) => ({ id: label, label, icon: label }));

/**
 * A key that bubbles out of the menu arrives here as the pick 'outside', which makes the check for
 * no picks cover leaked keys too.
 */
function Menu({ value, onPick }: { value: string; onPick: (id: string) => void }) {
  const [open, setOpen] = useState(false);
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- stands in for the presenter
    <div onKeyDown={() => onPick('outside')}>
      <RadialMenu
        label="Shapes"
        {...{ items, value, onPick, open }}
        onOpenChange={setOpen}
        buttonIcon="sign"
      />
    </div>
  );
}

const focused = () => document.activeElement?.getAttribute('aria-label');
const press = (...keys: string[]) => {
  for (const key of keys) fireEvent.keyDown(document.activeElement ?? document.body, { key });
};

test('keys go round the ring, and out of it only back to its button', () => {
  const onPick = vi.fn<(id: string) => void>();
  const { rerender } = render(<Menu value="Line" onPick={onPick} />);
  const button = screen.getByRole('button', { name: 'Shapes' });
  fireEvent.click(button);
  expect(focused()).toBe('Line');
  // From Line at index 1, one step back is Arrow at 0, and the next wraps: (-1 + 4) % 4 = 3,
  // Circle.
  press('ArrowLeft', 'ArrowUp');
  expect(focused()).toBe('Circle');
  press('ArrowRight');
  expect(focused()).toBe('Arrow');
  press('End');
  expect(focused()).toBe('Circle');
  press('Escape');
  expect(focused()).toBe('Shapes');
  expect(screen.queryByRole('menu')).toBeNull();
  expect(onPick).not.toHaveBeenCalled();

  // No item has this value, so the ring falls back to its first one.
  rerender(<Menu value="Star" onPick={onPick} />);
  fireEvent.click(button);
  expect(focused()).toBe('Arrow');
  fireEvent.click(screen.getByRole('menuitemradio', { name: 'Rectangle' }));
  expect(onPick).toHaveBeenCalledExactlyOnceWith('Rectangle');
  expect(focused()).toBe('Shapes');
  fireEvent.click(button);
  fireEvent(window, new Event('resize'));
  expect(screen.queryByRole('menu')).toBeNull();
});

test.each([
  ['in the middle', 180, { x: 200, y: 408, side: null }],
  ['near the left edge', 30, { x: 120, y: 408, side: 'left' }],
  ['near the right edge', 930, { x: 880, y: 408, side: 'right' }],
])('a ring opens %s', (_, left, place) => {
  expect(ringPlace({ left, width: 40, top: 500 }, 1000)).toEqual(place);
});
