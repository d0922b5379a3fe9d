import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import type { BoardStore } from '../store/board-store.ts';
import { NumbersDialog } from './numbers-dialog.tsx';

test('a title that was typed beside a file is not lost without a question', async () => {
  // A host without a card: enough state for the dialog to take the file as a new card.
  const state = { items: new Map(), me: { role: 'host', personId: 'ann' }, board: null };
  const store = { getState: () => state, subscribe: () => () => {} } as unknown as BoardStore;
  const onClose = vi.fn<() => void>();
  const file = new File(['%PDF-1.7'], 'Budget.pdf');
  render(
    <ToastProvider>
      <NumbersDialog store={store} boardKey="board" id={null} file={file} onClose={onClose} />
    </ToastProvider>,
  );
  const title = await screen.findByLabelText('Card title');
  const close = () => fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  // The title "Budget" came from the file name, which does not count as a change, so this closes
  // at once. The dialog stays rendered, as `onClose` is a mock.
  close();
  expect(onClose).toHaveBeenCalledTimes(1);

  // From here the title is typed by hand: the count stays at 1 until Discard is pressed.
  fireEvent.change(title, { target: { value: 'Budget of the tea house' } });
  close();
  expect(onClose).toHaveBeenCalledTimes(1);
  fireEvent.click(screen.getByRole('button', { name: 'Discard' }));
  expect(onClose).toHaveBeenCalledTimes(2);
});
