/** What `pictures.ts` has done in a process of its own. */
import sharp, { type Sharp } from 'sharp';
import { atMost } from '#shared/at-most.ts';
import { isHeic, readHeic } from './heic.ts';

/** Phones take photos of as many. */
const MOST_PIXELS = 200_000_000;
/** In what pages show. Browsers of phones open no larger pictures. */
const MOST_SHOWN_PIXELS = 50_000_000;
/** Many phones write small faults into all their photos. Only half a picture is none. */
const READING = { limitInputPixels: MOST_PIXELS, failOn: 'truncated' } as const;
/** For whatever would never end. */
const MOST_SECONDS = 120;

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
/** Those of iPhones are all in memory at once. They do not wait for what moves, either. */
const photosInTurn = atMost(1);
const written = (picture: Sharp): Promise<Uint8Array> =>
  inTurn(() => picture.timeout({ seconds: MOST_SECONDS }).toBuffer());

/** It takes seconds where others take a moment: what moves, photos of iPhones, and the largest ones. */
export async function isSlow(path: string): Promise<boolean> {
  if (await isHeic(path)) return true;
  const { format, pages = 1, width, height } = await sharp(path, READING).metadata();
  return (pages > 1 && format !== 'tiff') || width * height > MOST_SHOWN_PIXELS;
}

/** The picture in the file as a JPEG, upright and without what the camera noted. */
export const asJpeg = (path: string): Promise<Uint8Array> =>
  written(sharp(path, READING).autoOrient().jpeg({ quality: 85 }));

/** The middle of the picture in the file, as a square JPEG with sides of so many pixels. */
export function squarePicture(path: string, side: number): Promise<Uint8Array> {
  const picture = sharp(path, READING).autoOrient().resize(side, side);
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
  mostPixels = MOST_SHOWN_PIXELS,
): Promise<{ kind: 'jpeg' | 'webp'; content: Uint8Array } | undefined> {
  if (await isHeic(path)) {
    const content = await photosInTurn(async () => {
      const { data, ...size } = await readHeic(path, MOST_PIXELS);
      const most = Math.min(mostSide, sideWithin(mostPixels, size));
      const photo = fitted(sharp(data, { raw: { ...size, channels: 4 } }).flatten(), most);
      return photo.jpeg({ quality: 85 }).toBuffer();
    });
    return { kind: 'jpeg', content };
  }
  const {
    format,
    pages = 1,
    ...size
  } = await sharp(path, READING)
    .metadata()
    .catch(() => ({ format: undefined, pages: 1, width: 0, height: 0 }));
  if (!format) return undefined;
  const most = Math.min(mostSide, sideWithin(mostPixels, size));
  // The pages of a fax are no film, and a long film shows its first picture.
  const isMoving = format !== 'tiff' && pages * size.width * size.height <= MOST_PIXELS;
  const fitting = fitted(sharp(path, { ...READING, animated: isMoving }), most);
  return format === 'jpeg'
    ? { kind: 'jpeg', content: await written(fitting.jpeg({ quality: 85 })) }
    : { kind: 'webp', content: await written(fitting.webp({ quality: 85 })) };
}

export const pagesIn = async (path: string): Promise<number> =>
  (await sharp(path, READING).metadata()).pages ?? 1;

/** One page of a scan as a JPEG, with sides of at most so many pixels. */
export const scannedPage = (path: string, page: number, most: number): Promise<Uint8Array> =>
  written(
    fitted(sharp(path, { ...READING, page }), most)
      .flatten({ background: 'white' })
      .jpeg({ quality: 80 }),
  );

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
  const given = sharp(path, READING);
  const { format: found } = await given.metadata().catch(() => ({ format: '' }));
  if (!['png', 'jpeg', 'webp'].includes(found ?? '')) return undefined;
  const smaller = fitted(given, most);
  // A JPEG has nothing see-through, and ink on black is not to be read.
  if (format === 'jpeg') smaller.flatten({ background: 'white' });
  return written(smaller.toFormat(format)).catch(() => undefined);
}
