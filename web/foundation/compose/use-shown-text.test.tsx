/*
 * Checks that a box without a `value` follows its store. Typing goes from the box to the store
 * through `onChange`, and the store's answer must leave the caret alone. Changes from outside, or
 * another store, must replace the text.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { expect, test } from 'vitest';
import { createStore, type Store } from '../store.ts';
import { useShownText } from './use-shown-text.ts';

function Box({ store }: { store: Store<{ text: string }> }) {
  const box = useRef<HTMLTextAreaElement>(null);
  useShownText(box, store);
  return <textarea ref={box} onChange={({ target }) => store.set({ text: target.value })} />;
}

test('a letter leaves the caret where it is; what comes from elsewhere and another text are put in', () => {
  const store = createStore({ text: 'Two tes' });
  const { rerender } = render(<Box store={store} />);
  const box = screen.getByRole<HTMLTextAreaElement>('textbox');
  expect(box.value).toBe('Two tes');
  // Puts "a" before the last letter, so the caret stands at 7 of 8; writing the value again could
  // move it.
  box.setRangeText('a', 6, 6, 'end');
  fireEvent.input(box);
  expect([store.get().text, box.value, box.selectionStart]).toEqual(['Two teas', 'Two teas', 7]);
  act(() => store.set({ text: '' }));
  expect(box.value).toBe('');
  // The same text box stays mounted, so the hook has to follow the new store.
  rerender(<Box store={createStore({ text: 'One coffee' })} />);
  expect(box.value).toBe('One coffee');
});
