import { SIGNATURE_LOGO_BOX, SIGNATURE_LOGO_MAX_BYTES } from '#shared/vocabulary/signatures.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';

const JPEG_QUALITIES = [0.9, 0.8, 0.65];

/** Makes a picture small enough for every e-mail to carry it: sharp as a PNG, or else as a photo. */
export async function shrinkLogo(file: File): Promise<Blob> {
  const picture = await decode(file);
  const { width, height } = picture;
  const surface = document.createElement('canvas');
  const context = surface.getContext('2d');
  if (!width || !height || !context) throw unreadable();
  const size = logoSize(width, height);
  Object.assign(surface, size);
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, size.width, size.height);
  if (picture instanceof ImageBitmap) picture.close();

  const png = await encode(surface, 'image/png');
  if (png) return png;
  // Photos have nothing to see through, and e-mails are white.
  context.globalCompositeOperation = 'destination-over';
  // oxlint-disable-next-line no-restricted-syntax -- not a colour of the page
  context.fillStyle = 'white';
  context.fillRect(0, 0, size.width, size.height);
  for (const quality of JPEG_QUALITIES) {
    const jpeg = await encode(surface, 'image/jpeg', quality);
    if (jpeg) return jpeg;
  }
  throw new UserError(
    translate('This logo is too detailed to send in an email. Try a simpler version of it.'),
  );
}

/** Fits the picture into the box, and never enlarges it. */
function logoSize(width: number, height: number): { width: number; height: number } {
  const scale = Math.min(1, SIGNATURE_LOGO_BOX.width / width, SIGNATURE_LOGO_BOX.height / height);
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

const unreadable = () => new UserError(translate("This picture can't be read here. Try a PNG or JPEG."));

/** Some browsers read a picture only one of the two ways. */
async function decode(file: File): Promise<ImageBitmap | HTMLImageElement> {
  try {
    return await createImageBitmap(file);
  } catch {
    const address = URL.createObjectURL(file);
    const image = new Image();
    image.src = address;
    try {
      await image.decode();
      return image;
    } catch {
      throw unreadable();
    } finally {
      URL.revokeObjectURL(address);
    }
  }
}

/** Nothing when it is still too large. */
async function encode(surface: HTMLCanvasElement, type: string, quality?: number): Promise<Blob | undefined> {
  const blob = await new Promise<Blob | null>((resolve) => {
    surface.toBlob(resolve, type, quality);
  });
  return blob && blob.size <= SIGNATURE_LOGO_MAX_BYTES ? blob : undefined;
}
