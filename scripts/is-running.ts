/** Ends with 3 while a server works with the data folder that is named. */
import { join } from 'node:path';
import { isFileLocked } from '#server/core/process-lock.ts';

process.exitCode = isFileLocked(join(process.argv[2] ?? '', 'server.lock')) ? 3 : 0;
