/**
 * Stands in for the GIF service, with a few pictures of its own, until the settings name the real one. Pages ask it as
 * they would ask that.
 */
import { nowInMs } from '#server/core/clock.ts';
import type { Domain } from '#server/core/domain.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { openRoute } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import type { GifSetup } from '#shared/records/chat.ts';
import { type Picture, pictures } from './pictures.ts';

/**
 * The routes, the file links and the allowed host are all built on this path, so they change
 * together.
 */
const ADDRESS = '/api/gif-service';

/** Where pages find GIFs. */
export function gifService(): Pick<GifSetup, 'api' | 'appKey' | 'hosts'> {
  // Without an `api` in the settings, pages are sent to the routes below. The key 'local' fills
  // `:key` in their paths, and no handler reads it.
  const { api, key: appKey, hosts } = settings.gifs;
  return api ? { api, appKey, hosts } : { api: ADDRESS, appKey: 'local', hosts: [`${ADDRESS}/files`] };
}

const SIZES = { hd: 640, md: 320, sm: 200, xs: 100 };
/**
 * Counted for each customer: the 61st request within one window is refused.
 */
const MOST_ASKED = 60;
const WITHIN_MS = 10_000;

export const domain: Domain = {
  name: 'gifs',
  routes: [
    openRoute('GET', `${ADDRESS}/:key/gifs/trending`, (request) => pageOf(pictures, queryOf(request))),
    openRoute('GET', `${ADDRESS}/:key/gifs/search`, (request) => {
      const query = queryOf(request);
      // Each word must occur in the picture's text, also as part of a longer word: "sun" finds
      // "sunglasses" too. An empty search gives one empty word, which fits all pictures.
      const words = (query.get('q') ?? '').toLowerCase().split(/\s+/);
      const found = pictures.filter((picture) => words.every((word) => picture.words.includes(word)));
      return pageOf(found, query);
    }),
    openRoute('POST', `${ADDRESS}/:key/gifs/share/:slug`, (_, { slug }) => {
      if (!pictures.some((picture) => picture.slug === slug)) throw notFound();
      return { result: true };
    }),
    openRoute('GET', `${ADDRESS}/files/:name`, (_, { name }) => {
      // The slug is matched lazily, so that "wink-still.svg" gives "wink" and the still mark. A
      // greedy match would take "-still" into the slug. Other names leave the slug undefined and
      // end as not found.
      const [, slug, still] = /^([a-z-]+?)(-still)?\.svg$/.exec(name) ?? [];
      const picture = pictures.find((one) => one.slug === slug);
      if (!picture) throw notFound();
      const headers = { 'content-type': 'image/svg+xml', 'cache-control': 'max-age=86400' };
      return new Response(picture.svg(!still), { headers });
    }),
  ],
};

const queryOf = (request: Request) => new URL(request.url).searchParams;

/** How often each customer has asked lately. */
let asked = { since: 0, times: new Map<string, number>() };

function pageOf(found: readonly Picture[], query: URLSearchParams) {
  const customer = query.get('customer_id') ?? '';
  // One window serves all customers, and starting a new one drops all counts, which also keeps the
  // map from growing on. Requests without a customer share the count under the empty name.
  if (nowInMs() - asked.since > WITHIN_MS) asked = { since: nowInMs(), times: new Map() };
  const times = (asked.times.get(customer) ?? 0) + 1;
  asked.times.set(customer, times);
  if (times > MOST_ASKED) throw new Refusal(429, 'busy', 'Too many searches. Wait a little.');

  const page = Math.max(1, Number(query.get('page')) || 1);
  // A missing, zero or unreadable size becomes 24, 200 becomes 50 and -3 becomes 1.
  const size = Math.min(50, Math.max(1, Number(query.get('per_page')) || 24));
  // Page 2 of 30 pictures at 24 each takes 24 up to 48, so 6 come back and nothing is next.
  const end = page * size;
  const data = found.slice(end - size, end).map(({ slug, title }) => ({ slug, title, file: filesOf(slug) }));
  return { result: true, data: { data, current_page: page, per_page: size, has_next: end < found.length } };
}

function filesOf(slug: string) {
  const picture = (file: string, width: number) => ({
    url: `${ADDRESS}/files/${file}.svg`,
    width,
    height: (width * 3) / 4,
  });
  // All sizes link to the same drawings, as SVG scales, and differ in the width and height they
  // state. The `jpg` entry is the one without motion.
  return Object.fromEntries(
    Object.entries(SIZES).map(([size, width]) => [
      size,
      {
        gif: picture(slug, width),
        webp: picture(slug, width),
        jpg: picture(`${slug}-still`, width),
      },
    ]),
  );
}
