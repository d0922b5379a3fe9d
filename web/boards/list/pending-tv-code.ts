import { useEffect, useState } from 'react';
import { useSearchParams } from 'react-router';
import { boardCodePattern } from '#shared/vocabulary/boards.ts';
import { keepInTab, readFromTab } from '#web/foundation/device/tab-storage.ts';

const pendingTvCodeKey = 'varno.lumra.tv';

/** The code of a screen that waits for a board, from the address that its QR code leads to. It outlives the page. */
export function usePendingTvCode(): { code: string | null; forget: () => void } {
  const [query, setQuery] = useSearchParams();
  const given = query.get('tv');
  const [code, setCode] = useState(() => readFromTab(pendingTvCodeKey));
  useEffect(() => {
    if (given === null) return;
    const typed = given.toUpperCase();
    if (boardCodePattern.test(typed)) {
      keepInTab(pendingTvCodeKey, typed);
      setCode(typed);
    }
    const rest = new URLSearchParams(location.search);
    rest.delete('tv');
    setQuery(rest, { replace: true });
  }, [given, setQuery]);
  const forget = () => {
    keepInTab(pendingTvCodeKey, null);
    setCode(null);
  };
  return { code, forget };
}
