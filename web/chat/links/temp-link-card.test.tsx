/*
 * Checks what a temporary link's card says in each state, and that deleting takes two presses.
 * Each test draws the card through `show`, which fills in a ready link and lets the test change
 * single fields. The delete test also replaces fetch, to see when a request goes out.
 */
import { fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { TempLink } from '#shared/records/files.ts';
import { messageWith, renderInChat } from '../testing.tsx';
import { TempLinkCard } from './temp-link-card.tsx';

const MB = 1024 * 1024;

function show(link: Partial<TempLink>): void {
  const all: TempLink = {
    id: 'l1',
    name: 'visit.mov',
    size: 4 * MB,
    state: 'ready',
    received: 4 * MB,
    url: 'https://varno.example/link/key',
    expiresAt: new Date(Date.now() + 61 * 60_000).toISOString(),
    downloads: 3,
    maxDownloads: 100,
    canDelete: false,
    ...link,
  };
  renderInChat(<TempLinkCard link={all} message={messageWith({ links: [all] })} />);
}

afterEach(() => vi.unstubAllGlobals());

// With 61 minutes left the text says 2 h, so a begun hour counts as a whole one. 3 of 4 MB gives
// 75%.
test.each([
  [{}, /^Temporary link · 4.* · Expires in 2 h · Not checked for viruses · 3 of 100 downloads$/],
  [{ state: 'arriving', received: 3 * MB }, /^Uploading… 75%$/],
  [{ state: 'failed' }, /^This upload stopped\.$/],
  [{ state: 'expired' }, /^This link has expired\. The file was deleted\.$/],
] as const)('a link %j', (link, words) => {
  show(link);
  screen.getByText(words);
  // The cases that name a state are the ones that are not ready, and those must offer no link to
  // the file.
  expect(screen.queryAllByRole('link')).toHaveLength('state' in link ? 0 : 1);
});

test('a link is deleted at the second press', async () => {
  // Only the deletion gets the empty 204; any other request is answered with a message.
  const server = vi.fn(async (_: string, { method }: RequestInit) =>
    method === 'DELETE' ? new Response(null, { status: 204 }) : Response.json(messageWith()),
  );
  vi.stubGlobal('fetch', server);
  show({ canDelete: true });
  fireEvent.click(screen.getByRole('button', { name: 'Delete' }));
  // The first press may only change the button's words.
  expect(server).not.toHaveBeenCalled();
  fireEvent.click(screen.getByRole('button', { name: 'Delete the link?' }));
  // Waiting for the toast makes sure the deletion has succeeded before the request is checked.
  await screen.findByText('Link deleted.');
  expect(server).toHaveBeenCalledWith('/api/v1/temp-links/l1', expect.objectContaining({ method: 'DELETE' }));
});
