import { translate } from '#web/foundation/words.ts';
import { useMySignature } from '../signature/queries.ts';

/** What ends the e-mails that the person sends. */
export function useSignatureWords(): string {
  const { data } = useMySignature();
  return data?.signature ? translate('your own signature') : translate('the mailbox signature');
}
