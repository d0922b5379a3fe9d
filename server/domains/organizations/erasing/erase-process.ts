/*
 * Hands the task of this process to eraseRecords.
 */
import { answerTask } from '#server/core/files/own-process.ts';
import { eraseRecords } from './erase-records.ts';

await answerTask(eraseRecords);
