import { useEffect, useState } from 'react';
import { useSearchParams } from 'react-router';
import { boardCodePattern } from '#shared/vocabulary/boards.ts';

const pendingTvCodeKey = 'varno.lumra.tv';

function kept(): string | null {
  try {
    return sessionStorage.getItem(pendingTvCodeKey);
  } catch {
    return null;
  }
}

function keep(code: string | null): void {
  try {
    if (code === null) sessionStorage.removeItem(pendingTvCodeKey);
    else sessionStorage.setItem(pendingTvCodeKey, code);
  } catch {
    // It lasts as long as the page.
  }
}

/** The code of a screen that waits for a board, from the address that its QR code leads to. It outlives the page. */
export function usePendingTvCode(): { code: string | null; forget: () => void } {
  const [query, setQuery] = useSearchParams();
  const given = query.get('tv');
  const [code, setCode] = useState(kept);
  useEffect(() => {
    if (given === null) return;
    const typed = given.toUpperCase();
    if (boardCodePattern.test(typed)) {
      keep(typed);
      setCode(typed);
    }
    const rest = new URLSearchParams(location.search);
    rest.delete('tv');
    setQuery(rest, { replace: true });
  }, [given, setQuery]);
  const forget = () => {
    keep(null);
    setCode(null);
  };
  return { code, forget };
}
