/*
 * Mounts a page that uses `useReadOnScreen` and checks which notifications it reports as read.
 * `open` chooses the address and where the message rows stand, the mocked `fetch` hands out
 * `news`, and whatever the page marks is collected in `read`. The hook waits up to a second before
 * it asks, so the tests move a fake clock by 1100 ms and then compare.
 */
import { render } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { takeLiveEvent } from '#web/foundation/live/live-events.ts';
import { useReadOnScreen } from './read-on-screen.ts';

type News = {
  id: string;
  read: boolean;
  ticket?: { id: string };
  threadId?: string;
  message?: { id: string };
};

let news: News[];
/** What the page has told the server as read. */
let read: string[];
beforeEach(() => {
  vi.useFakeTimers();
  read = [];
  // A GET is the list of notifications; any other method is taken as marking, with the ids in its
  // body. `news` is looked up at each request, so a test can change it while the page is open.
  vi.stubGlobal('fetch', async (_: string, { method, body }: { method: string; body: string }) => {
    if (method === 'GET') return Response.json({ data: news });
    read.push(...(JSON.parse(body) as { ids: string[] }).ids);
    return Response.json({});
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function Page({ rows }: { rows: Record<string, number> }) {
  useReadOnScreen();
  // Gives each row a fixed rectangle 40 high, since the hook decides by height, top and bottom
  // whether a message is in view.
  const place = (top: number) => (row: HTMLElement | null) => {
    if (row) row.getBoundingClientRect = () => new DOMRect(0, top, 300, 40);
  };
  return Object.entries(rows).map(([id, top]) => <p key={id} id={`msg-${id}`} ref={place(top)} />);
}

const open = (path: string, rows: Record<string, number> = {}) =>
  render(
    <MemoryRouter initialEntries={[path]}>
      <Page rows={rows} />
    </MemoryRouter>,
  );

test('replies in an open thread are read, also those that come while somebody looks', async () => {
  const reply = (id: string, threadId: string) => ({ id, read: false, threadId, message: { id } });
  news = [
    reply('one', 'boiler'),
    reply('other', 'lunch'),
    { id: 't', read: false, ticket: { id: 'boiler' } },
  ];
  open('/app/chat/vans?thread=boiler');
  await vi.advanceTimersByTimeAsync(1100);
  // `other` belongs to another thread. `t` has the id of the open thread but is a ticket, and
  // tickets count only on their own page.
  expect(read).toEqual(['one']);
  news = [reply('two', 'boiler'), ...news.slice(1)];
  // The event starts a new wait of 1000 ms, after which the list is fetched again and `two` is
  // found.
  takeLiveEvent({ type: 'notification' }, () => {});
  await vi.advanceTimersByTimeAsync(1100);
  expect(read).toEqual(['one', 'two']);
});

test('the answer to a request is read once its card was on the screen', async () => {
  const answered = (id: string) => ({ id: `news of ${id}`, read: false, message: { id } });
  news = [answered('here'), answered('above'), answered('elsewhere')];
  // `here` reaches from 200 to 240 and is in view; `above` ends at -460, over the upper edge.
  // `elsewhere` has no row at all.
  const rows = { here: 200, above: -500 };
  const { container } = open('/app/chat/vans', rows);
  await vi.advanceTimersByTimeAsync(1100);
  expect(read).toEqual(['news of here']);
  const above = container.querySelector<HTMLElement>('#msg-above');
  if (above) above.getBoundingClientRect = () => new DOMRect(0, 10, 300, 40);
  // The end of scrolling checks the unread items already fetched, so the clock need not move
  // before the next expectation.
  document.dispatchEvent(new Event('scrollend'));
  expect(read).toEqual(['news of here', 'news of above']);
});

test('what is read too late for whoever has left the page stays new', async () => {
  news = [{ id: 'one', read: false, ticket: { id: 't' } }];
  const { unmount } = open('/app/tickets/t');
  // The synchronous form fires the timer that asks for the list but does not wait for the answer.
  // The page is therefore gone when the answer comes, and nothing may be marked.
  vi.advanceTimersByTime(1100);
  unmount();
  await vi.advanceTimersByTimeAsync(1100);
  expect(read).toEqual([]);
});
