/*
 * Runs writeExport on workerData in a worker thread and posts its result.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { type ExportPlan, writeExport } from './write-export.ts';

parentPort?.postMessage(await writeExport(workerData as ExportPlan), []);
