/*
 * Makes a square JPEG within the size limit from a chosen photo, along with a preview of it. The
 * photo is decoded, its middle is drawn on a white canvas, and the canvas is encoded until the
 * result is small enough. A photo that cannot be decoded, or stays too large, ends in
 * PictureReadError.
 */
import { PROFILE_PICTURE } from '#shared/vocabulary/nicknames.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';

/** Its message is meant for the person. */
export class PictureReadError extends UserError {
  constructor() {
    super(translate("This photo can't be read here. Try a JPEG or PNG."));
  }
}

export type NewPicture = { blob: Blob; preview: string };

/**
 * Tried in this order, so the best quality that fits wins. Keep them descending.
 */
const QUALITIES = [0.88, 0.78, 0.65, 0.5];

/** The middle of a photo as a small square, as everyone will see it. */
export async function pictureFromPhoto(photo: File): Promise<NewPicture> {
  const decoded = await decode(photo);
  const { width, height } = decoded;
  const { side } = PROFILE_PICTURE;
  const canvas = document.createElement('canvas');
  canvas.width = side;
  canvas.height = side;
  const pen = canvas.getContext('2d');
  const shorter = Math.min(width, height);
  if (!pen || shorter === 0) throw new PictureReadError();
  // What is see-through would become black.
  pen.fillStyle = '#ffffff';
  pen.fillRect(0, 0, side, side);
  pen.imageSmoothingQuality = 'high';
  // A photo of 4000 by 3000 is cut from x 500 and y 0, 3000 wide and high.
  pen.drawImage(decoded, (width - shorter) / 2, (height - shorter) / 2, shorter, shorter, 0, 0, side, side);
  // Frees the decoded pixels, which must wait until they are drawn.
  if (decoded instanceof ImageBitmap) decoded.close();
  for (const quality of QUALITIES) {
    const blob = await new Promise<Blob | null>((resolve) => {
      canvas.toBlob(resolve, 'image/jpeg', quality);
    });
    if (blob && blob.size <= PROFILE_PICTURE.maxBytes) {
      return { blob, preview: canvas.toDataURL('image/jpeg', quality) };
    }
  }
  throw new PictureReadError();
}

async function decode(photo: File): Promise<ImageBitmap | HTMLImageElement> {
  try {
    // Turns the photo as its metadata says, before its width and height are read.
    return await createImageBitmap(photo, { imageOrientation: 'from-image' });
  } catch {
    return await loadImage(photo);
  }
}

/** Some browsers show formats that they do not decode. */
async function loadImage(photo: File): Promise<HTMLImageElement> {
  const address = URL.createObjectURL(photo);
  const image = new Image();
  image.src = address;
  try {
    await image.decode();
    return image;
  } catch {
    throw new PictureReadError();
  } finally {
    // Runs after decode has settled; revoked sooner, the address might not load.
    URL.revokeObjectURL(address);
  }
}
