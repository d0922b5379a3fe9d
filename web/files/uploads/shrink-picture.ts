/** Photos are made smaller before they go into an e-mail, where nobody needs every pixel of them. */

import { atMost } from '#shared/at-most.ts';
import { translate } from '#web/foundation/words.ts';
import type { Prepare } from './attachment.ts';
import { redrawPicture } from './redraw-picture.ts';

const WORTH_IT = 1024 * 1024;
const SHRINKABLE = ['image/jpeg', 'image/png', 'image/webp'];

export function isEmailShrinkPicture({ name, type, size }: File): boolean {
  if (size < WORTH_IT) return false;
  return type ? SHRINKABLE.includes(type) : /\.(jpe?g|png|webp)$/i.test(name);
}

/** A decoded photo takes a lot of memory. */
const inTurn = atMost(2);

/** The smaller copy, or the file itself where there is none. */
export async function shrinkPictureForEmail(file: File): Promise<File> {
  if (!isEmailShrinkPicture(file)) return file;
  const smaller = await inTurn(() => redrawPicture(file, { most: 2560, quality: 0.85 }));
  if (!smaller || smaller.size >= file.size) return file;
  return new File([smaller], jpegName(file.name), { type: 'image/jpeg', lastModified: file.lastModified });
}

const jpegName = (name: string): string =>
  /\.jpe?g$/i.test(name) ? name : `${name.replace(/\.(png|webp)$/i, '')}.jpg`;

export const forEmail = (): Prepare => ({
  doing: translate('Making it smaller for email…'),
  work: shrinkPictureForEmail,
});
