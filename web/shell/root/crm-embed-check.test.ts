/*
 * Runs the embed check as a page in a frame would, and watches what it posts to the parent window.
 * openInFrame fakes the parent, the address and the server's answer, loads the modules anew and
 * waits until the hook is ready. Each test then changes the sign-in state and compares the
 * messages and the home address.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { SignedIn } from './signed-in.ts';

afterEach(() => vi.unstubAllGlobals());

const CRM = 'https://crm.example';
const ASKING = `?embed=crm&origin=${encodeURIComponent(CRM)}`;

/** `address`: of the page in the frame. */
async function openInFrame(answer: () => Promise<Response>, address = `/app${ASKING}`) {
  const toCrm = vi.fn<(message: object, origin: string) => void>();
  vi.stubGlobal('parent', { postMessage: toCrm });
  const { pathname, search } = new URL(address, CRM);
  vi.stubGlobal('location', { pathname, search });
  vi.stubGlobal('fetch', answer);
  // The embed values are settled before the hook runs, so the modules are imported only once the
  // stubs stand. Both imports then share one fresh crm-embed.ts.
  vi.resetModules();
  const { useCrmEmbed } = await import('./crm-embed-check.ts');
  const { appHomeUrl } = await import('#web/foundation/host/crm-embed.ts');
  const { result, rerender } = renderHook((state: SignedIn['state']) => useCrmEmbed(state), {
    initialProps: 'loading',
  });
  expect(result.current).toBe(false);
  await waitFor(() => expect(result.current).toBe(true));
  return { toCrm, appHomeUrl, signedIn: (state: SignedIn['state']) => act(() => rerender(state)) };
}

test('the CRM learns who is signed in, once and at each change', async () => {
  const page = await openInFrame(async () => Response.json({ ancestors: [CRM] }));
  // 'loading' has sent nothing. The second 'in' changes no dependency of the effect, so four
  // states give three messages.
  for (const state of ['out', 'in', 'in', 'out'] as const) page.signedIn(state);
  const ready = (signedIn: boolean) => [
    { v: 1, type: 'varno:ready', signedIn, features: ['new-email', 'contact'] },
    CRM,
  ];
  expect(page.toCrm.mock.calls).toEqual([ready(false), ready(true), ready(false)]);
  expect(page.appHomeUrl()).toBe('/app?embed=crm&origin=https%3A%2F%2Fcrm.example');
});

test('a frame that loads anew at another address still stands in the CRM', async () => {
  const allowed = async () => Response.json({ ancestors: [CRM] });
  await openInFrame(allowed);
  // This address asks for no embedding and the modules are new: what the first opening learned has
  // to outlive both.
  const page = await openInFrame(allowed, '/app/inbox?view=all');
  page.signedIn('in');
  expect(page.toCrm).toHaveBeenCalledOnce();
  expect(page.appHomeUrl()).toBe(`/app${ASKING}`);
});

test.each([
  ['another page may hold the app', async () => Response.json({ ancestors: ['https://other.example'] })],
  ['the answer is no list', async () => Response.json({ ancestors: CRM })],
  ['the server does not answer', () => Promise.reject(new TypeError('offline'))],
])('nothing goes to the page around when %s', async (_, answer) => {
  // The hook turns ready after a failed request, too, or this would never return.
  const page = await openInFrame(answer);
  page.signedIn('in');
  expect(page.toCrm).not.toHaveBeenCalled();
  expect(page.appHomeUrl()).toBe('/app');
});
