/** Keys open something for whoever has them: a session, a board, a chat. The database keeps their hashes alone. */
import { createHash, randomBytes } from 'node:crypto';

/** Nobody can guess it. */
export const newKey = (): string => randomBytes(32).toString('base64url');

/** By it a key is looked up, and it opens nothing for whoever reads the database. */
export const hashOf = (key: string): string => createHash('sha256').update(key).digest('hex');
