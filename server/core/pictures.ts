/** Pictures that people send are written anew before anybody sees them: whatever hid in the old file is gone. */
import sharp from 'sharp';
import { Refusal } from './refusal.ts';

const MOST_PIXELS = 50_000_000;

// The library reads many more formats, some of them through code that was never meant for strangers' files.
sharp.block({ operation: ['VipsForeignLoad'] });
sharp.unblock({
  operation: ['VipsForeignLoadJpegFile', 'VipsForeignLoadPngFile', 'VipsForeignLoadWebpFile'],
});

/** The picture in the file as a JPEG, upright and without what the camera noted. */
export async function* asJpeg(path: string): AsyncGenerator<Uint8Array> {
  try {
    yield* sharp(path, { limitInputPixels: MOST_PIXELS }).autoOrient().jpeg({ quality: 85 });
  } catch {
    throw new Refusal(422, 'not_a_picture', 'That picture could not be read.');
  }
}
