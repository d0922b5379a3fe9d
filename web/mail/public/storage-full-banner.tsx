/*
 * Shows owners a warning once storage is 80 percent full and an error notice from 95 percent on.
 */
import { useMe } from '#web/foundation/me.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useStorage } from '../queries.ts';

/** Warns Owners before the company's storage is full. */
export function StorageFullBanner() {
  const { me } = useMe();
  // The argument switches the query on, so for anyone but an owner this banner requests nothing.
  const { data: storage } = useStorage(me.membership?.role === 'owner');
  // Without a limit there is nothing to fill. With one, 79 shows nothing, 80 and 94 give the
  // warning, and 95 gives the error.
  if (!storage || storage.limitBytes === null || storage.percent < 80) return null;
  const { percent } = storage;
  return percent < 95 ? (
    <Notice kind="warn">
      {translate(
        'Storage is {percent}% full. Add storage before it runs out: new uploads are paused when it is full.',
        { percent },
      )}
    </Notice>
  ) : (
    <Notice kind="error">
      {translate(
        'Storage is {percent}% full. When it is full, new uploads are paused; customer email still comes in. Add storage before then.',
        { percent },
      )}
    </Notice>
  );
}
