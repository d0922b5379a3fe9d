/** What reading-process.ts is asked. */
export type ReadingTask =
  | { kind: 'text'; path: string }
  /** Also answers the pages that are only pictures. */
  | { kind: 'pdf'; path: string }
  /** Draws one page into a PNG. */
  | { kind: 'draw'; path: string; page: number; target: string; side: number };

/** `words`: each once, as the index has them. */
export type ReadText = { text: string; words: string };
export type ReadPdf = ReadText & { pictures: number[] };
