import { pathOf, type StoredFile } from '#server/core/files.ts';
import { shownPicture } from '#server/core/pictures.ts';
import { copyOf, keepCopy } from './kept-copies.ts';

/** The longest side in pixels. Few people look so closely that they need the last. */
const SIDES = { thumbnail: 480, view: 2560, full: 16_383 };

/** A damaged picture, or a file that only calls itself one, gets none and can be saved like any other. */
export async function makePictures(file: StoredFile): Promise<void> {
  try {
    // One after the other, or a few uploads would take all the memory.
    const view = await makePicture(file, 'view');
    if (view) await makePicture(file, 'thumbnail', view);
  } catch (error) {
    console.warn(`A file cannot be shown as a picture. ${error}`);
  }
}

/** `from`: the id of the stored file that it is drawn from. */
async function makePicture(
  file: StoredFile,
  size: keyof typeof SIDES,
  from = file.id,
): Promise<string | undefined> {
  const picture = await shownPicture(pathOf(from), SIDES[size]);
  return picture && keepCopy(file, size, { ...picture, content: [picture.content] });
}

/** The picture of a file that is `viewable`, in all its detail. */
export async function fullPicture(file: StoredFile): Promise<StoredFile | undefined> {
  const kept = () => copyOf(file.id, 'full');
  if (!kept()) {
    await makePicture(file, 'full').catch((error: unknown) => {
      // Another request may have made it meanwhile.
      if (!kept()) throw error;
    });
  }
  return kept();
}
