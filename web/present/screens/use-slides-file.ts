/*
 * Fetches the PDF at an address, opens it, and gives back the document or the kind of failure.
 * When the address changes or the component goes, the request is cancelled and the document
 * destroyed, so nobody may hold on to `doc` beyond that.
 */
import { useEffect, useState } from 'react';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { fetchWhole } from '#web/foundation/fetch-whole.ts';

type SlidesFile = {
  doc: PdfPages | null;
  /** `signin`: this browser is not signed in, so the file is not there for it. */
  failure: 'signin' | 'error' | null;
};

const NOTHING: SlidesFile = { doc: null, failure: null };

/** The slides at an address, for as long as it stays the same. */
export function useSlidesFile(address: string | null): SlidesFile {
  const [file, setFile] = useState(NOTHING);
  useEffect(() => {
    // The document of the address before is destroyed by now and must not be drawn while the next
    // one loads.
    setFile(NOTHING);
    if (address === null) return undefined;
    const leaving = new AbortController();
    const { signal } = leaving;
    let doc: PdfPages | null = null;
    const load = async () => {
      const { status, bytes } = await fetchWhole(address, { signal, credentials: 'same-origin' });
      // At an address outside `/api/`, a 401 or 404 ends as `error` instead.
      const isUnknownHere = address.startsWith('/api/') && (status === 401 || status === 404);
      if (isUnknownHere) return setFile({ doc: null, failure: 'signin' });
      if (status !== 200) throw new Error(`The answer was ${status}.`);
      const { openPdfPages } = await import('#web/files/public/pages/pdf.ts');
      doc = await openPdfPages(bytes);
      // The cleanup ran while `doc` was still null, so the late document has to be destroyed here.
      if (signal.aborted) doc.destroy();
      else setFile({ doc, failure: null });
      return undefined;
    };
    load().catch(() => {
      if (!signal.aborted) setFile({ doc: null, failure: 'error' });
    });
    return () => {
      leaving.abort();
      doc?.destroy();
    };
  }, [address]);
  return file;
}
