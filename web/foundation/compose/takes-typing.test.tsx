import { fireEvent, render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { expect, test } from 'vitest';
import { useTakesTyping } from './takes-typing.ts';

function Screen() {
  const box = useRef<HTMLTextAreaElement>(null);
  useTakesTyping(box);
  return (
    <main data-drop-area>
      <h1 tabIndex={-1}>Tea</h1>
      <textarea ref={box} defaultValue="Two of them" />
    </main>
  );
}

test('whoever begins to type goes on at the end of what stands in the box, and later where they were', () => {
  render(<Screen />);
  const box = screen.getByRole<HTMLTextAreaElement>('textbox');
  const heading = screen.getByRole('heading');
  const place = () => [document.activeElement === box, box.selectionStart];
  box.setSelectionRange(0, 0);
  fireEvent.keyDown(heading, { key: 'x' });
  expect(place()).toEqual([true, 11]);
  box.setSelectionRange(3, 3);
  heading.focus();
  fireEvent.keyDown(heading, { key: 'x' });
  expect(place()).toEqual([true, 3]);
});
