/*
 * Checks how the GIF service's answers are turned into what a message keeps, and how requests to
 * it are built and fail. The conversions run on small hand-made results. For the requests fetch is
 * replaced by a stub, which is removed after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { type FoundGif, fetchGifs, gifLocale, gifPreviewUrl, toChatGif } from './gif-service.ts';

const service = {
  available: true,
  api: 'https://gifs.example/v1',
  appKey: 'a key',
  customerId: 'c1',
  contentFilter: 'high',
  hosts: [],
};
/**
 * The uneven default width lets a test see the rounding: 400.4 becomes 400.
 */
const at = (url: string, width = 400.4) => ({ url: `https://${url}`, width, height: 200 });
const found = (file: FoundGif['file'], title = 'Hi') => ({ slug: 'hi', title, file });

afterEach(() => vi.unstubAllGlobals());

// Only a two-letter part right after the language counts. In zh-Hans-CN that place holds "Hans",
// so there is no region.
test.each([
  ['en-US', 'us'],
  ['pt_BR', 'br'],
  ['en', undefined],
  ['zh-Hans-CN', undefined],
])('the region of %s is %s', (language, region) => expect(gifLocale(language)).toBe(region));

test('takes GIFs with a size and from the service’s own hosts', () => {
  const [webp, jpg] = [at('static.klipy.com/a.webp'), at('elsewhere.example/a.jpg')];
  // The title is trimmed before it is cut, so the leading space does not use up one of the 200
  // characters. A refused still picture costs only the still, not the whole GIF.
  expect(toChatGif(found({ hd: { gif: webp, jpg } }, ` ${'x'.repeat(300)}`), [])).toEqual({
    id: 'hi',
    title: 'x'.repeat(200),
    url: webp.url,
    still: null,
    width: 400,
    height: 200,
  });
  // The same address is refused and then accepted; only the list of hosts differs.
  expect(toChatGif(found({ md: { webp: jpg } }), [])).toBeUndefined();
  expect(toChatGif(found({ md: { webp: jpg } }), ['https://elsewhere.example'])).toBeDefined();
  expect(toChatGif(found({ md: { webp: at('static.klipy.com/a.webp', 0) } }), [])).toBeUndefined();
  // With no sm, xs is chosen before md. Its picture is refused, and the acceptable one in md is
  // not tried instead.
  expect(gifPreviewUrl(found({ md: { jpg: webp }, xs: { jpg } }), [])).toBeUndefined();
});

test('asks without telling who asks, and says why there is no answer', async () => {
  const answer = vi.fn(async (_address: string, _request?: RequestInit) =>
    Response.json({ data: { data: [] } }),
  );
  vi.stubGlobal('fetch', answer);
  await fetchGifs(service, 'tea & cake', 2);
  const [address, request] = answer.mock.calls[0] ?? [];
  // The key is escaped as part of a path, with %20 for a space, but the words as a query, with +
  // for it.
  expect(address).toMatch(/^https:\/\/gifs\.example\/v1\/a%20key\/gifs\/search\?page=2&.*&q=tea\+%26\+cake$/);
  expect(request).toMatchObject({ credentials: 'omit', referrerPolicy: 'no-referrer' });
  // Holds for one call only; after that the stub gives its empty page again.
  answer.mockResolvedValueOnce(new Response('', { status: 429 }));
  await expect(fetchGifs(service, '', 1)).rejects.toThrow('GIF search is busy right now.');
  answer.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await expect(fetchGifs(service, '', 1)).rejects.toThrow('GIFs could not be reached.');
});
