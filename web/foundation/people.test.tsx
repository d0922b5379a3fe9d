/*
 * Follows avatars from initials to picture, back to initials when the image fails, and to the
 * picture of a newer version. The stubbed `fetch` reads `version` at each call, so a test changes
 * it and then invalidates the queries.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import { MeProvider } from './me.tsx';
import { PersonAvatar } from './people.tsx';

let version: string;
beforeEach(() => {
  version = 'a/1';
  vi.stubGlobal('fetch', async () => Response.json({ data: [{ membershipId: 'm1', v: version }] }));
});
afterEach(() => vi.unstubAllGlobals());

test('a member is shown by picture, and by initials without one or while it does not load', async () => {
  const queries = new QueryClient();
  // The organization is needed: without one the pictures are not asked for.
  const { container } = render(
    <QueryClientProvider client={queries}>
      <MeProvider me={{ organization: { id: 'o1' } } as Me} refresh={async () => {}}>
        <PersonAvatar membershipId="m1" name="Ben Marlow" />
        <PersonAvatar membershipId="m2" name="Rosa Lindqvist" />
        <PersonAvatar membershipId={null} name="Web" />
      </MeProvider>
    </QueryClientProvider>,
  );
  const picture = () => container.querySelector('img');
  // Nothing has been read yet, so all three show initials: BM, RL and W.
  expect(container.textContent).toBe('BMRLW');
  await waitFor(() => expect(picture()?.getAttribute('src')).toBe('/api/v1/pictures/m1?v=a%2F1'));
  expect(container.textContent).toBe('RLW');

  fireEvent.error(picture() as Element);
  expect(container.textContent).toBe('BMRLW');
  // Only another address is tried after a failure, and a new version makes one.
  version = 'a/2';
  await queries.invalidateQueries();
  await waitFor(() => expect(picture()?.getAttribute('src')).toBe('/api/v1/pictures/m1?v=a%2F2'));
});
