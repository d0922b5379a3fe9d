/*
 * Checks with a small form that going full screen moves the focus into its text box and that
 * Escape leaves that state.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useFullScreen } from './full-screen.tsx';

function Letter() {
  const { isFull, toggle, box } = useFullScreen<HTMLFormElement>();
  return (
    <>
      <button type="button">Beside</button>
      <form {...box}>
        <textarea />
        <button type="button" onClick={toggle}>
          {isFull ? 'Smaller' : 'Larger'}
        </button>
      </form>
    </>
  );
}

test('a box that fills the window has the keys, wherever the focus was', () => {
  render(<Letter />);
  // The focus begins outside the form, the case in which the hook must move it.
  screen.getByText('Beside').focus();
  fireEvent.click(screen.getByText('Larger'));
  expect(document.activeElement?.tagName).toBe('TEXTAREA');
  // The event bubbles from the text box to the form, whose `onKeyDown` comes from the hook.
  fireEvent.keyDown(document.activeElement as Element, { key: 'Escape' });
  expect(screen.getByText('Larger')).toBeDefined();
});
