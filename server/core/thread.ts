import { Worker } from 'node:worker_threads';

/**
 * Runs the file in a thread of its own, and answers what that posts. `ending` stops it. Work that takes longer than a moment, or much
 * memory, belongs into a process (`files/own-process.ts`).
 */
export function inThread<Answer>(file: URL, workerData: object, ending: AbortSignal): Promise<Answer> {
  return new Promise((resolve, reject) => {
    // By default, what is forgotten at once is left lying about until it takes tens of megabytes.
    const resourceLimits = { maxYoungGenerationSizeMb: 4 };
    const worker = new Worker(file, { workerData, resourceLimits });
    const end = () => void worker.terminate();
    ending.addEventListener('abort', end);
    worker.once('message', resolve);
    worker.once('error', reject);
    worker.once('exit', () => {
      ending.removeEventListener('abort', end);
      reject(new Error('This work was ended before it was done.'));
    });
    if (ending.aborted) end();
  });
}
