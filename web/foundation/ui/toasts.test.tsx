/*
 * Follows the focus from a button to the toast it raised, and back once that has gone.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { ToastProvider, useToast } from './toasts.tsx';

test('whoever presses what a toast offers goes on where they were', () => {
  const undo = vi.fn<() => void>();
  function Page() {
    const toast = useToast();
    return <button onClick={() => toast('Done.', 'ok', { label: 'Undo', onClick: undo })}>Finish</button>;
  }
  render(<Page />, { wrapper: ToastProvider });
  const finish = screen.getByText('Finish');
  finish.focus();
  fireEvent.click(finish);
  const button = screen.getByText('Undo');
  // A finger or a mouse takes the focus from nobody: a phone would put its keyboard away.
  expect(fireEvent.mouseDown(button)).toBe(false);
  // A fired click moves no focus, so the test does. The focus event names Finish as what had it
  // before, and that is where the host returns it.
  button.focus();
  fireEvent.click(button);
  expect(undo).toHaveBeenCalledOnce();
  expect(screen.queryByText('Undo')).toBeNull();
  expect(document.activeElement).toBe(finish);
});
