/** Settles when the page is drawn. */
export type DrawingTask = { promise: Promise<unknown>; cancel: () => void };

export type PageSource = {
  /** In the page's own units. */
  w: number;
  h: number;
  /** Of pages of a PDF: how it was turned, and the way from its page's units into the file's own. */
  viewport?: { rotation: number; convertToPdfPoint: (x: number, y: number) => number[] };
  /** Draws the page with so many pixels for each of its units. */
  draw: (canvas: HTMLCanvasElement, scale: number) => DrawingTask;
};
