/*
 * Keeps a row for each file and sends the waiting ones to one client, one request at a time. `run`
 * takes the ids in order and hands each to `fileOne`, which records the outcome in its row and
 * does not throw, so a failed file does not end the run. `stop` raises a flag that the loop reads
 * between files.
 */
import { useRef, useState } from 'react';
import type { CrmClient } from '#shared/records/crm.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { splitForCrmFiling } from '#shared/vocabulary/files.ts';
import { ApiError } from '#web/foundation/api.ts';
import { attemptsByName, sendOnce } from '#web/foundation/send-once.ts';
import { fileInCrm } from '../queries.ts';

export type FilingRow = {
  id: string;
  name: string;
  state: 'waiting' | 'saving' | 'saved' | 'already' | 'failed';
  error?: string;
};

/**
 * Files still to be sent come first and those already in the CRM after them, which may differ from
 * the order in the message. The split gives ids, so the names are looked up again.
 */
const rowsOf = (files: readonly FileInfo[]): FilingRow[] => {
  const { toFile, already } = splitForCrmFiling(files);
  const named = (ids: readonly string[], state: FilingRow['state']) =>
    ids.map((id): FilingRow => ({ id, name: files.find((file) => file.id === id)?.name ?? '', state }));
  return [...named(toFile, 'waiting'), ...named(already, 'already')];
};

/**
 * The server's answer that the file is filed already is no failure: the row joins those that were
 * there from the start.
 */
const isThereAlready = (error: unknown) => error instanceof ApiError && error.code === 'filed';

/** Files one after the other to one client. */
export function useFilingRun(files: readonly FileInfo[]) {
  const [rows, setRows] = useState(() => rowsOf(files));
  const [client, setClient] = useState<CrmClient>();
  const [isRunning, setRunning] = useState(false);
  const isStopped = useRef(false);
  const [attemptsFor] = useState(attemptsByName);

  // Works on the current rows through the updater, because a run goes on across many renders and
  // the `rows` it began with are out of date.
  const change = (id: string, changed: Partial<FilingRow>) =>
    setRows((all) => all.map((row) => (row.id === id ? { ...row, ...changed } : row)));

  async function fileOne(id: string, clientId: string): Promise<boolean> {
    // Clears the reason of an earlier failure when a file is tried again.
    change(id, { state: 'saving', error: '' });
    try {
      // Named by file and client together, so a retry of the same pair shares its attempt and no
      // two files do.
      await sendOnce(attemptsFor(`${id} ${clientId}`), { clientId }, (filing) => fileInCrm(id, filing));
      change(id, { state: 'saved' });
      return true;
    } catch (error) {
      if (isThereAlready(error)) change(id, { state: 'already' });
      else change(id, { state: 'failed', error: error instanceof ApiError ? error.message : '' });
      return false;
    }
  }

  return {
    rows,
    client,
    isRunning,
    /** Before the next file; the one underway is finished. */
    stop: () => {
      isStopped.current = true;
    },
    /** Answers how many were saved. */
    run: async (to: CrmClient, ids: readonly string[]): Promise<number> => {
      setClient(to);
      setRunning(true);
      // Without this reset, a run after a stop would end before its first file.
      isStopped.current = false;
      let saved = 0;
      for (const id of ids) {
        // `saved` counts what this call saved, so a retry does not count the earlier ones again.
        if (isStopped.current) break;
        // One after the other, so that somebody can stop.
        if (await fileOne(id, to.id)) saved += 1;
      }
      setRunning(false);
      return saved;
    },
  };
}
