import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { uploadWholeFile } from '../queries.ts';
import { inTurn } from './in-turn.ts';
import type { Road } from './upload-store.ts';

/** Sends a file in one request. */
export const sendWhole =
  (file: File): Road =>
  (_, signal) =>
    inTurn(async () => {
      signal.throwIfAborted();
      try {
        return { dto: await uploadWholeFile(file, signal) };
      } catch (error) {
        if (signal.aborted || (await canBeRead(file))) throw error;
        throw cannotRead();
      }
    });

export const cannotRead = () => new UserError(translate('This file was changed or moved. Add it again.'));

/** What was changed since it was chosen cannot be read any more; nor can a folder. */
export async function canBeRead(file: File): Promise<boolean> {
  try {
    await file.slice(0, 1).arrayBuffer();
    return true;
  } catch {
    return false;
  }
}
