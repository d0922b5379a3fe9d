/*
 * Follows the focus through useOpenAt while messages arrive, with a small component that draws one
 * article per id. Rerendering with other ids and another isLoading plays a cached ticket that is
 * being read again.
 */
import { fireEvent, render } from '@testing-library/react';
import { useRef } from 'react';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, test, vi } from 'vitest';
import type { TicketMessage } from '#shared/records/messages.ts';
import { useOpenAt } from './open-at.ts';

beforeEach(() => {
  // The hook creates an observer and scrolls the window. Both do nothing here, as the tests look
  // at the focus alone.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
  vi.stubGlobal('scrollTo', () => {});
});

function Messages({ ids, isLoading }: { ids: string[]; isLoading: boolean }) {
  const section = useRef<HTMLElement>(null);
  useOpenAt(
    section,
    ids.map((id) => ({ id }) as TicketMessage),
    isLoading,
  );
  // The ids match what the hook looks up, and without a tabIndex an article could not take the
  // focus.
  return (
    <section ref={section}>
      {ids.map((id) => (
        <article key={id} id={`msg-${id}`} tabIndex={-1} />
      ))}
    </section>
  );
}

/**
 * The router starts at an address without a hash, so the newest message is the one to open at.
 */
const shown = (ids: string[], isLoading: boolean) => (
  <MemoryRouter>
    <Messages ids={ids} isLoading={isLoading} />
  </MemoryRouter>
);

test('a ticket seen before goes on to the answer that was still loading, but nothing later moves it', () => {
  const { rerender } = render(shown(['old'], true));
  expect(document.activeElement?.id).toBe('msg-old');
  rerender(shown(['old', 'new'], false));
  expect(document.activeElement?.id).toBe('msg-new');
  // A later round of loading does not count: the hook stays fresh after the first full read, so
  // its effect does not run again.
  rerender(shown(['old', 'new'], true));
  rerender(shown(['old', 'new', 'later'], false));
  expect(document.activeElement?.id).toBe('msg-new');
});

test('whoever has begun to move about stays where they are', () => {
  const { rerender } = render(shown(['old'], true));
  // Any of the hook's listened events will do; the wheel marks the person as having moved before
  // the full read arrives.
  fireEvent.wheel(window);
  rerender(shown(['old', 'new'], false));
  expect(document.activeElement?.id).toBe('msg-old');
});
