/**
 * Pictures that people send are written anew before anybody sees them: whatever hid in the old file is gone. That happens in a
 * process of its own: what their pixels took is free again afterwards, and a file that brings the library down leaves the
 * server alone.
 */
import { Refusal } from '../refusal.ts';
import { helperProcess } from './helper-process.ts';
import type { Drawings, Drawn, Order } from './picture-process.ts';

class Lost extends Error {}
/** No picture's fault: what draws them could not even begin, for instance while another version is being installed. */
export class NothingDraws extends Error {}

type Painter = <Name extends keyof Drawings>(
  drawing: Name,
  given: Parameters<Drawings[Name]>,
) => ReturnType<Drawings[Name]>;

function startPainter(isPatient: boolean): Painter {
  const waiting = new Map<number, { resolve: (picture: unknown) => void; reject: (error: Error) => void }>();
  let lastId = 0;
  let hasBegun = false;
  const painter = helperProcess<Order, Drawn>(new URL('picture-process.ts', import.meta.url), {
    isPatient,
    hear: ({ id, picture, failure }) => {
      hasBegun = true;
      const asked = waiting.get(id);
      waiting.delete(id);
      if (waiting.size === 0) painter.rest();
      if (failure === undefined) asked?.resolve(picture);
      else asked?.reject(new Error(failure));
    },
    whenLost: () => {
      const lost = [...waiting.values()];
      waiting.clear();
      const error = hasBegun
        ? new Lost('The drawing of pictures broke off.')
        : new NothingDraws('Pictures cannot be drawn at the moment.');
      // The next process shows anew whether it can.
      hasBegun = false;
      for (const { reject } of lost) reject(error);
    },
    // Where the system knows them: memory is given back at once, not kept for the next picture.
    settings: { MALLOC_ARENA_MAX: '2', MALLOC_MMAP_THRESHOLD_: '262144', MALLOC_TRIM_THRESHOLD_: '262144' },
  });
  const order = (drawing: Order['drawing'], given: unknown[]) =>
    new Promise((resolve, reject) => {
      lastId += 1;
      waiting.set(lastId, { resolve, reject });
      painter.order({ id: lastId, drawing, given });
    });
  return (drawing, given) =>
    order(drawing, given).catch((error: unknown) => {
      // It may have been another picture's fault.
      if (error instanceof Lost) return order(drawing, given);
      throw error;
    }) as ReturnType<Drawings[typeof drawing]>;
}

const paint = startPainter(false);
/** Nobody's photo waits for what takes seconds. */
const paintSlowly = startPainter(true);

const drawn =
  <Name extends keyof Drawings>(drawing: Name) =>
  async (...given: Parameters<Drawings[Name]>): Promise<Awaited<ReturnType<Drawings[Name]>>> => {
    const isSlow = await paint('isSlow', [given[0]]).catch(() => false);
    return await (isSlow ? paintSlowly : paint)(drawing, given);
  };

const needed = (picture: Promise<Uint8Array>): Promise<Uint8Array> =>
  picture.catch(() => {
    throw new Refusal(422, 'not_a_picture', 'That picture could not be read.');
  });

const jpeg = drawn('asJpeg');
const square = drawn('squarePicture');

/** The picture in the file as a JPEG, upright and without what the camera noted. */
export const asJpeg = (path: string) => needed(jpeg(path));
/** The middle of the picture in the file, as a square JPEG with sides of so many pixels. */
export const squarePicture = (path: string, side: number) => needed(square(path, side));

// `draw-pictures.ts` describes them.
export const pagesIn = drawn('pagesIn');
export const smallPicture = drawn('smallPicture');
export const shownPicture = drawn('shownPicture');
export const pictureWithin = drawn('pictureWithin');
