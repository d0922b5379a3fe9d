/*
 * Answers each posted file with one message: the sheets read from it, or null sheets when reading
 * fails.
 */
import { readReport } from './read-report.ts';

addEventListener('message', ({ data: file }: MessageEvent<File>) => {
  const answer = async () => {
    const bytes = new Uint8Array(await file.arrayBuffer());
    postMessage({ sheets: await readReport(file.name, bytes) });
  };
  answer().catch((error: unknown) => {
    console.warn('A report could not be read.', error);
    postMessage({ sheets: null });
  });
});
