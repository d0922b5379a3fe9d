/*
 * Runs eraseRecords in a worker thread and posts its result back.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { type Erasure, eraseRecords } from './erase-records.ts';

parentPort?.postMessage(await eraseRecords(workerData as Erasure), []);
