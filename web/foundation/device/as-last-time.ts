import { useEffect, useState } from 'react';
import { keepOnDevice, readFromDevice } from './device-storage.ts';

/**
 * Whether something stands at the top of a page. Until that is known (undefined) the page begins as it was the last time on this
 * device: what came later would push everything down while somebody reads or presses. `key` names it there.
 */
export function useAsLastTime(key: string, isThere: boolean | undefined): boolean {
  const [wasThere] = useState(() => readFromDevice(key) !== null);
  useEffect(() => {
    if (isThere !== undefined) keepOnDevice(key, isThere ? 'yes' : null);
  }, [key, isThere]);
  return isThere ?? wasThere;
}
