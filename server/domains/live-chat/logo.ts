/** The logo of the chat, written anew in the two sizes in which it is shown. */
import { pictureWithin } from '#server/core/files/pictures.ts';
import { Refusal } from '#server/core/refusal.ts';

const SIDE = 512;
/** The bubble shows 32 pixels of it, on the finest screens three times as many. */
const BUBBLE_SIDE = 96;

export async function chatLogo(path: string): Promise<{ logo: Uint8Array; bubbleLogo: Uint8Array }> {
  const logo = await pictureWithin(path, SIDE, 'webp');
  // Websites also have visitors whose browsers are older.
  const bubbleLogo = await pictureWithin(path, BUBBLE_SIDE, 'png');
  if (logo && bubbleLogo) return { logo, bubbleLogo };
  throw new Refusal(422, 'not_a_logo', 'That is no picture. Choose a PNG, JPEG or WebP.');
}
