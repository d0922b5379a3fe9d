import type { ReportSheet } from '#shared/boards/reading/report-table.ts';

/** Larger ones are not read within this time. */
const PATIENCE_MS = 60_000;

/** Reads a report that another program has exported, beside the page: large ones take a while. */
export function readReportFile(file: File): Promise<ReportSheet[]> {
  const worker = new Worker(new URL('./report-worker.ts', import.meta.url), { type: 'module' });
  const read = new Promise<ReportSheet[]>((resolve, reject) => {
    const fail = () => reject(new Error('The report could not be read.'));
    const timer = setTimeout(fail, PATIENCE_MS);
    worker.addEventListener('error', fail);
    worker.addEventListener('messageerror', fail);
    worker.addEventListener('message', ({ data }: MessageEvent<{ sheets: ReportSheet[] | null }>) => {
      clearTimeout(timer);
      if (data.sheets) resolve(data.sheets);
      else fail();
    });
    worker.postMessage(file, []);
  });
  return read.finally(() => worker.terminate());
}
