/*
 * Hands writeExport to answerTask, for the process that making.ts starts.
 */
import { answerTask } from '#server/core/files/own-process.ts';
import { writeExport } from './write-export.ts';

await answerTask(writeExport);
