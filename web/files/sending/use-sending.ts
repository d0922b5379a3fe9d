import type { FileInfo } from '#shared/records/files.ts';
import { translate } from '#web/foundation/words.ts';
import { useArrivalState, useFileUpload } from '../public/sending/arrivals.ts';
import type { UploadEntry } from '../uploads/upload-store.ts';

type Sending = {
  /** `own`: from this device, right now. `stopped`: it was, and can go on. `lost`: it will not come. */
  state: 'lost' | 'checking' | 'stopped' | 'own' | 'coming';
  percent: number;
  /** Bytes. */
  received: number;
  /** What to say of it. */
  words: string;
  /** This device's upload. */
  upload?: UploadEntry;
};

/** How a file gets on that is not all there yet; nothing once it is. */
export function useSending(file: FileInfo): Sending | undefined {
  const arrival = useArrivalState(file);
  const upload = useFileUpload(file);
  if (!arrival) return undefined;

  const { received } = arrival;
  const percent = file.size > 0 ? Math.min(100, Math.floor((received * 100) / file.size)) : 0;
  const as = (state: Sending['state'], words: string) => ({ state, words, percent, received, upload });
  const lost = translate('This file did not arrive.');
  if (arrival.state === 'failed') return as('lost', lost);
  if (arrival.state === 'checking') {
    return as('checking', translate('Being checked for viruses, opens shortly'));
  }
  if (upload?.state === 'failed') {
    return upload.canRetry
      ? as('stopped', translate('Sending stopped at {n}% · Tap to carry on', { n: percent }))
      : as('lost', upload.error ?? lost);
  }
  return as(
    upload && upload.state !== 'ready' ? 'own' : 'coming',
    translate('Still sending · {n}%', { n: percent }),
  );
}
