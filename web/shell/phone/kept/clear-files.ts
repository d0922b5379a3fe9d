import { keptMediaFolder } from '#web/files/public/kept-media.ts';
import { STAGED } from '../display.ts';
import { TAKEN_OUT } from './documents.ts';
import { forgetMedia } from './media.ts';
import { removeFolder } from './phone-folder.ts';
import { forgetPictures, KEPT_PICTURES } from './pictures.ts';

/** The phone keeps no file of somebody who has left. */
export async function clearPhoneFiles(): Promise<void> {
  forgetPictures();
  forgetMedia();
  await Promise.all([KEPT_PICTURES, keptMediaFolder, STAGED, ...TAKEN_OUT].map(removeFolder));
}
