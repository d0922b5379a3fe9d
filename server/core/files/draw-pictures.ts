/** What `pictures.ts` has done in a process of its own. */
import sharp, { type Sharp } from 'sharp';
import { atMost } from '#shared/at-most.ts';
import { isHeic, readHeic } from './heic.ts';

const MOST_PIXELS = 50_000_000;

// The library reads many more formats, some of them through code that was never meant for strangers' files.
sharp.block({ operation: ['VipsForeignLoad'] });
sharp.unblock({
  operation: [
    'VipsForeignLoadJpegFile',
    'VipsForeignLoadPngFile',
    'VipsForeignLoadWebpFile',
    'VipsForeignLoadNsgifFile',
    'VipsForeignLoadTiffFile',
  ],
});
// Hardly any picture is drawn twice.
sharp.cache(false);

/** A file of 50 KB may hold 200 MB of pixels. */
const inTurn = atMost(2);
const written = (picture: Sharp): Promise<Uint8Array> => inTurn(() => picture.toBuffer());

/** The picture in the file as a JPEG, upright and without what the camera noted. */
export const asJpeg = (path: string): Promise<Uint8Array> =>
  written(sharp(path, { limitInputPixels: MOST_PIXELS }).autoOrient().jpeg({ quality: 85 }));

/** The middle of the picture in the file, as a square JPEG with sides of so many pixels. */
export function squarePicture(path: string, side: number): Promise<Uint8Array> {
  const picture = sharp(path, { limitInputPixels: MOST_PIXELS }).autoOrient().resize(side, side);
  return written(picture.flatten({ background: 'white' }).jpeg({ quality: 88 }));
}

/** A PNG or JPEG no larger than the box, in its own format. Nothing when it is anything else. */
export async function smallPicture(
  path: string,
  box: { width: number; height: number },
): Promise<{ type: 'png' | 'jpeg'; width: number; height: number; content: Uint8Array } | undefined> {
  const given = sharp(path, { limitInputPixels: box.width * box.height });
  const { format, width, height } = await given.metadata().catch(() => ({ format: '', width: 0, height: 0 }));
  const isSmall = width > 0 && width <= box.width && height <= box.height;
  if (!isSmall || (format !== 'png' && format !== 'jpeg')) return undefined;
  const anew = format === 'png' ? given.png() : given.jpeg({ quality: 90 });
  const content = await anew.toBuffer().catch(() => undefined);
  return content && { type: format, width, height, content };
}

/**
 * The picture in the file as pages show it, with sides of at most so many pixels. Photos stay JPEG; everything else
 * becomes WebP, which keeps what is see-through and what moves. Nothing when the file holds no picture.
 */
export async function shownPicture(
  path: string,
  mostSide: number,
  mostPixels = MOST_PIXELS,
): Promise<{ kind: 'jpeg' | 'webp'; content: Uint8Array } | undefined> {
  if (await isHeic(path)) {
    // Its pixels do not wait in memory either.
    const content = await inTurn(async () => {
      const { data, ...size } = await readHeic(path, MOST_PIXELS);
      const most = Math.min(mostSide, sideWithin(mostPixels, size));
      const photo = fitted(sharp(data, { raw: { ...size, channels: 4 } }).flatten(), most);
      return photo.jpeg({ quality: 85 }).toBuffer();
    });
    return { kind: 'jpeg', content };
  }
  const options = { limitInputPixels: MOST_PIXELS };
  const { format, ...size } = await sharp(path, options)
    .metadata()
    .catch(() => ({ format: undefined, width: 0, height: 0 }));
  if (!format) return undefined;
  const most = Math.min(mostSide, sideWithin(mostPixels, size));
  // The pages of a fax are no film.
  const fitting = fitted(sharp(path, { ...options, animated: format !== 'tiff' }), most);
  return format === 'jpeg'
    ? { kind: 'jpeg', content: await written(fitting.jpeg({ quality: 85 })) }
    : { kind: 'webp', content: await written(fitting.webp({ quality: 85 })) };
}

/** The longer side of the picture when it has no more pixels than that. */
const sideWithin = (pixels: number, { width, height }: { width: number; height: number }) =>
  Math.floor(Math.max(width, height) * Math.min(1, Math.sqrt(pixels / (width * height))));

const fitted = (picture: Sharp, most: number) =>
  picture.autoOrient().resize({ width: most, height: most, fit: 'inside', withoutEnlargement: true });

/** The PNG, JPEG or WebP in the file, with sides of at most so many pixels. Nothing when it is anything else. */
export async function pictureWithin(
  path: string,
  most: number,
  format: 'png' | 'webp' | 'jpeg',
): Promise<Uint8Array | undefined> {
  const given = sharp(path, { limitInputPixels: MOST_PIXELS });
  const { format: found } = await given.metadata().catch(() => ({ format: '' }));
  if (!['png', 'jpeg', 'webp'].includes(found ?? '')) return undefined;
  const smaller = fitted(given, most);
  // A JPEG has nothing see-through, and ink on black is not to be read.
  if (format === 'jpeg') smaller.flatten({ background: 'white' });
  return written(smaller.toFormat(format)).catch(() => undefined);
}
