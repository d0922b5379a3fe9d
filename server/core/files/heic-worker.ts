/** Reads one photo of an iPhone, which takes a computer half a second: long enough to keep everybody waiting. */
import { readFileSync } from 'node:fs';
import { parentPort, workerData } from 'node:worker_threads';
import decode from 'heic-decode';

const { path, mostPixels } = workerData as { path: string; mostPixels: number };
const [photo] = await decode.all({ buffer: readFileSync(path) });
if (!photo || photo.width * photo.height > mostPixels) throw new Error('There is no such photo in it.');
const { width, height, data } = await photo.decode();
parentPort?.postMessage({ width, height, data }, [data.buffer]);
