import { createHash, randomBytes } from 'node:crypto';

/** Nobody can guess it. Only whoever gets it has it: the database keeps its hash. */
export const newKey = (): string => randomBytes(32).toString('base64url');

export const hashOf = (key: string): string => createHash('sha256').update(key).digest('hex');
