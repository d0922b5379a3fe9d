/** Draws what `pictures.ts` asks for, until that lets go. */
import {
  asJpeg,
  isSlow,
  pagesIn,
  pictureWithin,
  shownPicture,
  smallPicture,
  squarePicture,
} from './draw-pictures.ts';

const drawings = { asJpeg, isSlow, pagesIn, pictureWithin, shownPicture, smallPicture, squarePicture };

export type Drawings = typeof drawings;
export type Order = { id: number; drawing: keyof Drawings; given: unknown[] };
/** `failure`: why there is no picture. */
export type Drawn = { id: number; picture?: unknown; failure?: string };

async function draw({ id, drawing, given }: Order): Promise<Drawn> {
  try {
    const picture = await (drawings[drawing] as (...given: unknown[]) => Promise<unknown>)(...given);
    return { id, picture };
  } catch (error) {
    return { id, failure: error instanceof Error ? error.message : String(error) };
  }
}

process.on('message', (order: Order) => {
  void draw(order).then((drawn) => process.send?.(drawn));
});
// All that it takes is there.
process.send?.({ id: 0 } satisfies Drawn);
process.on('disconnect', () => process.exit());
