/*
 * Checks where the focus goes when a call rings. From an ordinary button it moves to the card and
 * comes back once the card is gone; from inside an element with `useKeptFocus` it does not move at
 * all.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { beforeEach, expect, test } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import { callStore, NO_CALL } from '#web/foundation/call-state.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { useKeptFocus } from '#web/foundation/ui/use-kept-focus.ts';
import { callOf } from '../store/testing.ts';
import { IncomingCall } from './incoming-call.tsx';

// `IncomingCall` reads its call from this shared store, not from props, so the store has to be
// filled before rendering.
beforeEach(() => callStore.set({ ...NO_CALL, phase: 'incoming', call: callOf('first') }));

/**
 * The test focuses the button, not the div given to the hook, so the rule must hold for elements
 * inside it too.
 */
function Slides() {
  const desk = useRef<HTMLDivElement>(null);
  useKeptFocus(desk);
  return (
    <div ref={desk} tabIndex={-1}>
      <button type="button">Next</button>
    </div>
  );
}

const ring = () =>
  render(
    <QueryClientProvider client={new QueryClient()}>
      <MeProvider me={{ organization: { id: 'o1' } } as Me} refresh={async () => {}}>
        <IncomingCall />
      </MeProvider>
    </QueryClientProvider>,
  );

test('no key that was meant for the page answers a call', () => {
  const page = render(<button type="button">A list</button>);
  const list = screen.getByRole('button', { name: 'A list' });
  list.focus();
  const call = ring();
  const card = screen.getByRole('alertdialog');
  expect(document.activeElement).toBe(card);
  expect(card.querySelector('button')?.textContent).toBe('Accept');
  // Unmounting runs the effect's cleanup, which gives the focus back.
  call.unmount();
  expect(document.activeElement).toBe(list);
  page.unmount();

  // Whoever presents goes on to the next slide.
  render(<Slides />);
  const next = screen.getByRole('button', { name: 'Next' });
  next.focus();
  ring();
  expect(document.activeElement).toBe(next);
});
