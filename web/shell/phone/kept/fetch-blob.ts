/*
 * Fetches a file of the server's whole into memory, and turns a refusal into a `UserError` whose
 * translated words depend on the status.
 */
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { phoneFetch } from '../phone-fetch.ts';

/** Fails with words for the person. */
export async function fetchBlob(address: string): Promise<Blob> {
  // When the request itself fails, that error passes through unchanged.
  const answer = await phoneFetch(address);
  if (answer.ok) return answer.blob();
  throw new UserError(
    answer.status === 409
      ? translate('This file is still being checked for viruses. Try again shortly.')
      : translate('The file could not be opened.'),
  );
}
