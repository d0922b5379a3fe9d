/*
 * Mounts a ten-character text box with the paste listener and checks that the warning comes only
 * when the pasted text would not fit.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { ToastProvider } from '../ui/toasts.tsx';
import { useTellCutPaste } from './tell-cut-paste.ts';

function Page() {
  useTellCutPaste();
  return <textarea aria-label="Note" maxLength={10} defaultValue="Hello" />;
}

test('whoever pastes more than a text box takes hears that its end is missing', () => {
  render(<Page />, { wrapper: ToastProvider });
  const box = screen.getByLabelText<HTMLTextAreaElement>('Note');
  const paste = (text: string) => fireEvent.paste(box, { clipboardData: { getData: () => text } });
  const told = () => screen.queryAllByText(/At most 10 characters/).length > 0;
  box.setSelectionRange(0, 5);
  // The test's paste event inserts nothing, so "Hello" stays. The line break counts once: 5 - 5 +
  // 9 = 9 fits.
  paste('ten or\r\n10');
  expect(told()).toBe(false);
  box.setSelectionRange(5, 5);
  // With nothing selected, 5 + 9 = 14 passes 10.
  paste('ten or\r\n10');
  expect(told()).toBe(true);
});
