/*
 * Checks that typing outside a text box moves the focus into it, where the caret lands, and which
 * box is taken when there are several. `Part` stands for a piece of a page with a heading, a
 * button and a box of its own. The simulated key presses insert no characters, so the text and its
 * positions stay the same throughout.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { expect, test } from 'vitest';
import { useTakesTyping } from './takes-typing.ts';

function Part({ name, isWary }: { name: string; isWary?: boolean }) {
  const box = useRef<HTMLTextAreaElement>(null);
  useTakesTyping(box, { isWary });
  return (
    <section data-drop-area>
      <h1 tabIndex={-1}>{name}</h1>
      <button type="button">Attach</button>
      <textarea ref={box} aria-label={name} defaultValue="Two of them" />
    </section>
  );
}

test('whoever begins to type goes on at the end of what stands in the box, and later where they were', () => {
  render(<Part name="Tea" />);
  const box = screen.getByRole<HTMLTextAreaElement>('textbox');
  const heading = screen.getByRole('heading');
  const place = () => [document.activeElement === box, box.selectionStart];
  box.setSelectionRange(0, 0);
  fireEvent.keyDown(heading, { key: 'x' });
  // "Two of them" is 11 characters long, so the caret went from 0 to the end.
  expect(place()).toEqual([true, 11]);
  box.setSelectionRange(3, 3);
  heading.focus();
  fireEvent.keyDown(heading, { key: 'x' });
  // The second time the caret stays at 3, where the person left it, and does not jump to the end
  // again.
  expect(place()).toEqual([true, 3]);
});

test('what is selected when the box gets the focus stays selected, so that the next words take its place', () => {
  render(<Part name="Tea" />);
  const box = screen.getByRole<HTMLTextAreaElement>('textbox');
  box.setSelectionRange(0, 10);
  box.focus();
  expect([box.selectionStart, box.selectionEnd]).toEqual([0, 10]);
});

test('whoever pressed somewhere without a focus writes there, and not in the first box', () => {
  render(['Customer', 'Team'].map((name) => <Part key={name} name={name} />));
  const type = () => {
    fireEvent.keyDown(document.body, { key: 'x' });
    const box = document.activeElement as HTMLElement;
    // The next key has to start without a focused box again, or it would simply stay in this one.
    box.blur();
    return box.getAttribute('aria-label');
  };
  // With no selection on the page nothing tells where the person pressed, and the first box takes
  // the text.
  getSelection()?.removeAllRanges();
  expect(type()).toBe('Customer');
  // A press on plain text leaves a collapsed selection there without moving the focus. This one
  // lies in the second part.
  getSelection()?.collapse(screen.getByText('Team').firstChild);
  expect(type()).toBe('Team');
});

// "Attach" stands in the same section as the box, "Assign" outside it. A wary box leaves keys
// alone that are pressed on a button elsewhere; one that is not wary takes them.
test.each([
  [false, 'Assign', true],
  [true, 'Assign', false],
  [true, 'Attach', true],
])('a box that is wary (%s) takes what is typed on "%s": %s', (isWary, button, takes) => {
  render(
    <>
      <Part name="Customer" isWary={isWary} />
      <button type="button">Assign</button>
    </>,
  );
  const pressed = screen.getByRole('button', { name: button });
  pressed.focus();
  fireEvent.keyDown(pressed, { key: 'x' });
  expect(document.activeElement === screen.getByRole('textbox')).toBe(takes);
});
