/** What the staff member did in a visit, for themselves. It lasts as long as the tab. */

import { useCallback, useRef, useState } from 'react';
import { keptList } from '#web/foundation/device/kept-json.ts';
import { keepInTab, readFromTab } from '#web/foundation/device/tab-storage.ts';
import type { VisitScope } from '../visit-scope.ts';

export type VisitLogEntry = {
  at: number;
  kind: 'opened' | 'viewed' | 'fix' | 'left' | 'ended';
  words: string;
};

const MOST_ENTRIES = 200;
const keyOf = (visitId: string) => `varno.support.log.${visitId}`;

const readLog = (visitId: string) => keptList(readFromTab(keyOf(visitId))) as readonly VisitLogEntry[];

export const forgetVisitLog = (visitId: string): void => keepInTab(keyOf(visitId), null);

export type AddToLog = (kind: VisitLogEntry['kind'], words: string) => void;

export function useVisitLog({ visitId }: VisitScope): { entries: readonly VisitLogEntry[]; add: AddToLog } {
  const [entries, setEntries] = useState(() => readLog(visitId));
  const latest = useRef(entries);
  // Kept at once: the window may close with what is added last.
  const add = useCallback<AddToLog>(
    (kind, words) => {
      latest.current = [...latest.current, { at: Date.now(), kind, words }].slice(-MOST_ENTRIES);
      keepInTab(keyOf(visitId), JSON.stringify(latest.current));
      setEntries(latest.current);
    },
    [visitId],
  );
  return { entries, add };
}
