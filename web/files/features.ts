import type { InFiles } from './public/in-files.ts';

/** What features give to files, each found by its file; `public/in-files.ts` tells what it can hold. */
export const fileParts: InFiles = Object.assign(
  {},
  ...Object.values(import.meta.glob<InFiles>('../*/in-files.tsx', { eager: true, import: 'inFiles' })),
);
