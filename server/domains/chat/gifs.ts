import { createHash } from 'node:crypto';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { gifService } from '#server/outside/gifs/index.ts';
import type { ChatGif, GifSetup } from '#shared/records/chat.ts';
import { isGifAddress } from '#shared/vocabulary/chat.ts';

export const gifRoutes = [
  route(
    'GET',
    '/chat/gifs',
    { can: 'chat.use', guests: true },
    ({ member }): GifSetup => ({
      available: true,
      ...gifService(),
      // The service tells its customers apart, and learns nobody's name.
      customerId: createHash('sha256').update(`gifs ${member.membershipId}`).digest('hex').slice(0, 32),
      contentFilter: 'high',
    }),
  ),
];

/** Pages show a GIF to everyone who reads the message: none may come from where somebody would learn who that is. */
export function needGifOfService({ url, still }: ChatGif): void {
  const { hosts } = gifService();
  const foreign = [url, still].findIndex((address) => address !== null && !isGifAddress(address, hosts));
  if (foreign < 0) return;
  throw new Refusal(422, 'invalid', 'A GIF must come from KLIPY.', [foreign === 0 ? 'gif.url' : 'gif.still']);
}
