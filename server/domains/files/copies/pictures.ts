import { shownPicture } from '#server/core/files/pictures.ts';
import { pathOf, type StoredFile } from '#server/core/files.ts';
import { copyOf, keepCopy } from './kept-copies.ts';

/** The longest side in pixels. Few people look so closely that they need the last. */
const SIDES = { thumbnail: 480, view: 2560, full: 16_383, slide: 16_383 };
type PictureSize = keyof typeof SIDES;
/** What everybody draws on has the same pixels on every device, so no phone may have to make it smaller. */
const MOST_PIXELS: { [Size in PictureSize]?: number } = { slide: 16_000_000 };

export async function makePictures(file: StoredFile): Promise<void> {
  // One after the other, or a few uploads would take all the memory.
  const view = await makePicture(file, 'view');
  if (view) await makePicture(file, 'thumbnail', view);
}

/** `from`: the id of the stored file that it is drawn from. Answers the picture's own. */
async function makePicture(file: StoredFile, size: PictureSize, from = file.id): Promise<string | undefined> {
  const kept = copyOf(file.id, size);
  if (kept) return kept.id;
  const picture = await shownPicture(pathOf(from), SIDES[size], MOST_PIXELS[size]);
  return picture && keepCopy(file, size, { ...picture, content: [picture.content] });
}

/** The picture of a file that is `viewable`. */
export async function pictureOf(file: StoredFile, size: PictureSize): Promise<StoredFile | undefined> {
  const kept = () => copyOf(file.id, size);
  if ((size === 'full' || size === 'slide') && !kept()) {
    await makePicture(file, size).catch((error: unknown) => {
      // Another request may have made it meanwhile.
      if (!kept()) throw error;
    });
  }
  return kept();
}
