/** Pictures that people send are written anew before anybody sees them: whatever hid in the old file is gone. */
import sharp, { type Sharp } from 'sharp';
import { isHeic, readHeic } from './heic.ts';
import { Refusal } from './refusal.ts';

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

/** The picture in the file as a JPEG, upright and without what the camera noted. */
export async function* asJpeg(path: string): AsyncGenerator<Uint8Array> {
  try {
    yield* sharp(path, { limitInputPixels: MOST_PIXELS }).autoOrient().jpeg({ quality: 85 });
  } catch {
    throw new Refusal(422, 'not_a_picture', 'That picture could not be read.');
  }
}

/**
 * The picture in the file as pages show it, with sides of at most so many pixels. Photos stay JPEG; everything else
 * becomes WebP, which keeps what is see-through and what moves. Nothing when the file holds no picture.
 */
export async function shownPicture(
  path: string,
  most: number,
): Promise<{ kind: 'jpeg' | 'webp'; content: AsyncIterable<Uint8Array> } | undefined> {
  if (await isHeic(path)) {
    const { data, ...size } = await readHeic(path, MOST_PIXELS);
    const photo = sharp(data, { raw: { ...size, channels: 4 } }).flatten();
    return { kind: 'jpeg', content: fitted(photo, most).jpeg({ quality: 85 }) };
  }
  const options = { limitInputPixels: MOST_PIXELS };
  const { format } = await sharp(path, options)
    .metadata()
    .catch(() => ({ format: undefined }));
  if (!format) return undefined;
  // The pages of a fax are no film.
  const fitting = fitted(sharp(path, { ...options, animated: format !== 'tiff' }), most);
  return format === 'jpeg'
    ? { kind: 'jpeg', content: fitting.jpeg({ quality: 85 }) }
    : { kind: 'webp', content: fitting.webp({ quality: 85 }) };
}

const fitted = (picture: Sharp, most: number) =>
  picture.autoOrient().resize({ width: most, height: most, fit: 'inside', withoutEnlargement: true });
