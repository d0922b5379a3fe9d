/** What pdf-thread.ts is asked. */
export type PdfTask =
  /** Answers what stands there, and the pages that are only pictures. */
  | { kind: 'read'; path: string; mostLetters: number }
  /** Draws one page into a PNG. */
  | { kind: 'draw'; path: string; page: number; target: string; side: number };
export type PdfWords = { text: string; pictures: number[] };
