/** The service that has the GIFs. Pages ask it themselves, and tell it nothing that is not needed for that. */
import type { ChatGif, GifSetup } from '#shared/records/chat.ts';
import { isGifAddress } from '#shared/vocabulary/chat.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';

export const GIF_PAGE_SIZE = 24;

type Picture = { url: string; width: number; height: number };
type Rendition = Partial<Record<'gif' | 'webp' | 'jpg', Picture>>;
export type FoundGif = {
  slug: string;
  title?: string | null;
  file: Partial<Record<'hd' | 'md' | 'sm' | 'xs', Rendition>>;
};
type GifPage = { data: { data: FoundGif[]; has_next: boolean; current_page: number } };

/** Its message is meant for the person. */
export class GifServiceError extends UserError {
  override name = 'GifServiceError';
}

const UNKNOWN_TO_OTHERS = { credentials: 'omit', referrerPolicy: 'no-referrer' } as const;

const addressOf = ({ api, appKey }: GifSetup, path: string) =>
  `${api}/${encodeURIComponent(appKey)}/gifs/${path}`;

/** The most popular ones where there are no words. */
export async function fetchGifs(service: GifSetup, words: string, page: number): Promise<GifPage> {
  const locale = gifLocale();
  const query = new URLSearchParams({
    page: String(page),
    per_page: String(GIF_PAGE_SIZE),
    customer_id: service.customerId,
    content_filter: service.contentFilter,
    ...(locale && { locale }),
    ...(words && { q: words }),
  });
  const address = addressOf(service, words ? 'search' : 'trending');
  const answer = await fetch(`${address}?${query}`, UNKNOWN_TO_OTHERS).catch(() => null);
  if (!answer) {
    throw new GifServiceError(translate('GIFs could not be reached. Check your connection and try again.'));
  }
  if (answer.status === 429) {
    throw new GifServiceError(translate('GIF search is busy right now. Try again in a little while.'));
  }
  if (!answer.ok) throw new GifServiceError(translate('GIFs are not working right now. Try again later.'));
  return (await answer.json()) as GifPage;
}

/** Tells the service that somebody sent one, and what they had searched for. It does not matter whether that arrives. */
export function registerGifShare(service: GifSetup, { id }: ChatGif, words: string): void {
  fetch(addressOf(service, `share/${encodeURIComponent(id)}`), {
    ...UNKNOWN_TO_OTHERS,
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ customer_id: service.customerId, q: words }),
  }).catch(() => {});
}

/** The region of the browser's language: "us" for en-US. */
export const gifLocale = (language = navigator.language): string | undefined =>
  /^[a-z]{2,3}[-_]([A-Za-z]{2})\b/.exec(language)?.[1]?.toLowerCase();

/** What a message keeps of it. Nothing when its pictures come from elsewhere, or have no size. */
export function toChatGif({ slug, title, file }: FoundGif, hosts: readonly string[]): ChatGif | undefined {
  const rendition = file.md ?? file.sm ?? file.hd;
  const moving = rendition?.webp ?? rendition?.gif;
  if (!moving || !isGifAddress(moving.url, hosts) || !(moving.width > 0 && moving.height > 0))
    return undefined;
  const still = rendition?.jpg?.url;
  return {
    id: slug,
    title: (title ?? '').trim().slice(0, 200),
    url: moving.url,
    still: still && isGifAddress(still, hosts) ? still : null,
    width: Math.round(moving.width),
    height: Math.round(moving.height),
  };
}

/** The small picture to choose it by. */
export function gifPreviewUrl({ file }: FoundGif, hosts: readonly string[]): string | undefined {
  const rendition = file.sm ?? file.xs ?? file.md;
  const url = (rendition?.webp ?? rendition?.gif ?? rendition?.jpg)?.url;
  return url && isGifAddress(url, hosts) ? url : undefined;
}
