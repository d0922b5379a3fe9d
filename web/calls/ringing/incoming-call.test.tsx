import { render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { callStore, NO_CALL } from '#web/foundation/call-state.ts';
import { useKeptFocus } from '#web/foundation/ui/use-kept-focus.ts';
import { callOf } from '../store/testing.ts';
import { IncomingCall } from './incoming-call.tsx';

beforeEach(() => callStore.set({ ...NO_CALL, phase: 'incoming', call: callOf('first') }));

function Slides() {
  const desk = useRef<HTMLDivElement>(null);
  useKeptFocus(desk);
  return (
    <div ref={desk} tabIndex={-1}>
      <button type="button">Next</button>
    </div>
  );
}

test('no key that was meant for the page answers a call', () => {
  const page = render(<button type="button">A list</button>);
  const list = screen.getByRole('button', { name: 'A list' });
  list.focus();
  const call = render(<IncomingCall />);
  const card = screen.getByRole('alertdialog');
  expect(document.activeElement).toBe(card);
  expect(card.querySelector('button')?.textContent).toBe('Accept');
  call.unmount();
  expect(document.activeElement).toBe(list);
  page.unmount();

  // Whoever presents goes on to the next slide.
  render(<Slides />);
  const next = screen.getByRole('button', { name: 'Next' });
  next.focus();
  render(<IncomingCall />);
  expect(document.activeElement).toBe(next);
});
