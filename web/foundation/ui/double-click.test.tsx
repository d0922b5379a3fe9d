/*
 * Sends clicks with a chosen `detail` and place through the real window listener and records which
 * ones reach a button.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { guardDoubleClicks } from './double-click.ts';

test('the second press of a double click is for what the first one has pressed', () => {
  const pressed: string[] = [];
  guardDoubleClicks();
  render(
    <>
      {['Louder', 'Delete'].map((name) => (
        <button key={name} type="button" onClick={() => pressed.push(name)}>
          <i>{name}</i>
        </button>
      ))}
      <p>Words</p>
    </>,
  );
  const press = (name: string, detail: number, clientX = 0) =>
    fireEvent.click(screen.getByText(name), { detail, clientX });
  press('Louder', 1);
  press('Louder', 2);
  // It has come under the hand.
  press('Delete', 3);
  // Words lie in no control, so null is remembered and Delete differs from it.
  press('Words', 1);
  press('Delete', 2);
  expect(pressed).toEqual(['Louder', 'Louder']);
  press('Delete', 1);
  // Quick fingers on a touch screen.
  press('Louder', 2, 40);
  // 40 pixels is beyond the 12 that count as near, so Louder went through.
  expect(pressed).toEqual(['Louder', 'Louder', 'Delete', 'Louder']);
});
