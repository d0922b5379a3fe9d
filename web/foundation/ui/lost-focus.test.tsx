/*
 * Checks where the focus goes when the element that has it is removed, disabled or left. It runs
 * on real timers, because the code under test waits for mutation events and a timeout before it
 * acts. Hence `expect.poll` where the focus should move, and `settle` where it should stay.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { catchLostFocus, takeLostFocus } from './lost-focus.ts';

// Once for the whole file: it puts its listeners on the document, and has to be there before the
// first focus to know what was held.
catchLostFocus();

/**
 * Step 1 takes Ben away, step 2 the whole section of invitations, and step 3 brings the output
 * that asks for the focus.
 */
function Page({ step }: { step: number }) {
  return (
    <>
      <h1 tabIndex={-1}>Team</h1>
      <section tabIndex={-1} aria-label="Members">
        <button type="button">Ann</button>
      </section>
      {step < 2 && (
        <section tabIndex={-1} aria-label="Invitations">
          {step < 1 && <button type="button">Ben</button>}
          <button type="button">Cem</button>
        </section>
      )}
      {step > 2 && <output ref={takeLostFocus} tabIndex={-1} aria-label="Done" />}
    </>
  );
}

const focused = () => {
  const { activeElement: active } = document;
  return active?.getAttribute('aria-label') ?? (active === document.body ? null : active?.textContent);
};
const button = (name: string) => screen.getByRole('button', { name });
/**
 * Longer than the timeout of 0 ms after which a lost focus is passed on.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 5));

test('what is nearest takes the focus of what goes, and what comes in its place takes it from there', async () => {
  const { rerender } = render(<Page step={0} />);
  button('Ben').focus();
  rerender(<Page step={1} />);
  await expect.poll(focused).toBe('Invitations');
  rerender(<Page step={2} />);
  await expect.poll(focused).toBe('Members');
  rerender(<Page step={3} />);
  // Not polled: the `ref` takes the focus during the render, as Members had it only as a stand-by.
  expect(focused()).toBe('Done');
});

test('what is off for a moment gets the focus back', async () => {
  render(<Page step={0} />);
  const ben = button('Ben') as HTMLButtonElement;
  ben.focus();
  // As browsers do.
  ben.blur();
  ben.disabled = true;
  // The disabled button has to be noticed as off first. Enabled before that, it would look like
  // one that somebody left.
  await settle();
  expect(focused()).toBeNull();
  ben.disabled = false;
  await expect.poll(focused).toBe('Ben');
});

test('nothing takes the focus from whoever left it, or has gone on by then', async () => {
  const { rerender } = render(<Page step={0} />);
  button('Ben').focus();
  button('Ben').blur();
  // Lets the blur count as leaving while Ben is still there, so that his going afterwards moves
  // nothing.
  await settle();
  rerender(<Page step={1} />);
  await settle();
  expect(focused()).toBeNull();
  button('Cem').focus();
  rerender(<Page step={2} />);
  button('Ann').focus();
  await settle();
  expect(focused()).toBe('Ann');
});

test('nothing takes the focus from whoever writes where it went', async () => {
  const Writing = ({ isBusy, isDone }: { isBusy: boolean; isDone: boolean }) => (
    <>
      <textarea aria-label="Words" disabled={isBusy} />
      {isDone && <output ref={takeLostFocus} tabIndex={-1} aria-label="Done" />}
    </>
  );
  const { rerender } = render(<Writing isBusy={false} isDone={false} />);
  const box = screen.getByRole('textbox');
  box.focus();
  // As browsers do.
  box.blur();
  rerender(<Writing isBusy isDone={false} />);
  await settle();
  rerender(<Writing isBusy={false} isDone={false} />);
  await expect.poll(focused).toBe('Words');
  // Writing makes the box the person's own, although the focus had been given to it; otherwise the
  // output would take it.
  fireEvent.input(box, { target: { value: 'Dear' } });
  rerender(<Writing isBusy={false} isDone />);
  expect(focused()).toBe('Words');
});
