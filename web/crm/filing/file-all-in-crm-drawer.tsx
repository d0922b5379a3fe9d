/*
 * Walks somebody through filing all the files of a message: first the client is settled, then
 * progress is shown, then the result with a chance to retry. Which stage is on the screen follows
 * from `client` and `isRunning` of useFilingRun, which owns the rows and does the saving; this
 * component adds only whether the search is open. `client` is unset until the first run begins and
 * stays set afterwards, so the choice does not come back and a retry goes to the same client.
 * Closing the drawer also stops the run.
 */
import { Check, File, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import type { CrmClient } from '#shared/records/crm.ts';
import type { FileInfo } from '#shared/records/files.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { CrmClientSearch } from '../customer/crm-client-search.tsx';
import { useCrmContext } from '../public/crm-client.tsx';
import style from './filing.module.css';
import { type FilingRow, useFilingRun } from './use-filing-run.ts';

/**
 * `files` is read when the drawer mounts, because useFilingRun builds its rows once; a later
 * change of the prop does not alter them.
 */
type FileAllInCrmDrawerProps = { files: readonly FileInfo[]; onClose: () => void };

/** Saves the files of a message to one client's documents, and tells of each what became of it. */
export function FileAllInCrmDrawer({ files, onClose }: FileAllInCrmDrawerProps) {
  // The client in here is just a proposal. The one being filed to is `client` from useFilingRun,
  // set when a run starts.
  const context = useCrmContext();
  // Without a client in the context there is nothing to propose, so the search is open from the
  // start.
  const [isSearching, setSearching] = useState(context.client === null);
  const filing = useFilingRun(files);
  const { rows, client, isRunning } = filing;
  const toast = useToast();
  // Read anew from the rows on each render, so a retry gets the ids that are marked failed at that
  // moment.
  const idsOf = (state: FilingRow['state']) => rows.filter((row) => row.state === state).map(({ id }) => id);
  const waiting = idsOf('waiting');
  const failed = idsOf('failed');

  // Serves the first run and the retry alike; they differ in the ids. No toast comes when nothing
  // was saved, since the rows and the closing sentence already tell of failures. After an early
  // close the promise still settles, so files saved until then are announced even though the
  // drawer is gone.
  async function run(to: CrmClient, ids: readonly string[]) {
    const n = await filing.run(to, ids);
    if (n > 0) {
      toast(
        n === 1 ? translate('1 file saved to Halvo CRM') : translate('{n} files saved to Halvo CRM', { n }),
      );
    }
  }
  // Stops first, since the loop in useFilingRun does not end with the drawer: without it the
  // remaining files would still be sent after somebody cancelled. The footer button and the
  // drawer's own closing both come through here.
  function close() {
    filing.stop();
    onClose();
  }
  // The button reads "Done" once a run has ended and "Cancel" before and during it, though it does
  // the same thing each time.
  return (
    <Drawer
      open
      onClose={close}
      title={translate('File all in Halvo CRM')}
      footer={
        <Button variant="secondary" onClick={close}>
          {client && !isRunning ? translate('Done|button') : translate('Cancel')}
        </Button>
      }
    >
      <section tabIndex={-1} className={panel.column} aria-label={translate('Files')}>
        {!client && context.client && !isSearching && (
          <SaveAll
            n={waiting.length}
            client={context.client}
            onSave={(to) => void run(to, waiting)}
            onOther={() => setSearching(true)}
          />
        )}
        {!client && isSearching && (
          <>
            <p className={style.words}>
              {translate('Choose the client once; all {n} files go to their documents.', {
                n: waiting.length,
              })}
            </p>
            <CrmClientSearch autoFocus onPick={(picked) => void run(picked, waiting)} />
          </>
        )}
        {client && (
          <p role="status" className={style.words}>
            {isRunning ? savingText(rows, client) : endText(rows)}
          </p>
        )}
        <ul className={style.rows}>
          {rows.map((row) => (
            <li key={row.id}>
              <RowMark state={row.state} />
              <span>
                <bdi>{row.name}</bdi>
                <small>{stateText(row)}</small>
              </span>
            </li>
          ))}
        </ul>
        {client && !isRunning && failed.length > 0 && (
          <p className={style.choice}>
            <Button variant="secondary" onClick={() => void run(client, failed)}>
              {translate('Try the {n} not saved again', { n: failed.length })}
            </Button>
          </p>
        )}
      </section>
    </Drawer>
  );
}

type SaveAllProps = {
  n: number;
  client: CrmClient;
  onSave: (client: CrmClient) => void;
  onOther: () => void;
};

/**
 * Hands back the very client named in the question, so what was confirmed is what is used.
 */
const SaveAll = ({ n, client, onSave, onOther }: SaveAllProps) => (
  <>
    <p className={style.words}>
      {translate('Save these {n} files to {client}’s documents in Halvo CRM?', { n, client: client.name })}
    </p>
    <p className={style.choice}>
      <Button onClick={() => onSave(client)}>{translate('Save all')}</Button>
      <Button variant="ghost" onClick={onOther}>
        {translate('Choose another client')}
      </Button>
    </p>
  </>
);

const countOf = (rows: readonly FilingRow[], ...states: FilingRow['state'][]) =>
  rows.filter(({ state }) => states.includes(state)).length;

function savingText(rows: readonly FilingRow[], client: CrmClient): string {
  // Files that were in the CRM already need no saving and are not counted. One that turns out to
  // be there during the run lowers the total as well.
  const total = rows.length - countOf(rows, 'already');
  // The file underway is one past those that are settled. Of 5 rows with 1 already there, the
  // total is 4; with 1 saved and 1 failed this gives 3 of 4. Once all 4 are settled, but before
  // the run is marked as ended, the sum would be 5, and the minimum keeps it at 4.
  const n = Math.min(total, countOf(rows, 'saved', 'failed') + 1);
  return translate('Saving {n} of {total} to {client}…', { n, total, client: client.name });
}

/**
 * The three counts add up to the number of rows once the run has reached its end, as no row is
 * waiting or saving by then.
 */
const endText = (rows: readonly FilingRow[]): string =>
  translate('{saved} saved, {already} already in Halvo CRM, {failed} not saved.', {
    saved: countOf(rows, 'saved'),
    already: countOf(rows, 'already'),
    failed: countOf(rows, 'failed'),
  });

/**
 * The states are ruled out one by one, so the last line is reached by 'failed' alone. An empty
 * error, set for failures that are not an ApiError, gives the text without a reason.
 */
function stateText({ state, error }: FilingRow): string {
  if (state === 'waiting') return translate('Waiting');
  if (state === 'saving') return translate('Saving…');
  if (state === 'saved') return translate('Saved');
  if (state === 'already') return translate('Already in Halvo CRM');
  return error ? translate('Not saved: {reason}', { reason: error }) : translate('Not saved');
}

/**
 * 'saved' and 'already' share the check mark, as the file is in the CRM either way; the text
 * beside it tells them apart.
 */
function RowMark({ state }: Pick<FilingRow, 'state'>) {
  if (state === 'saving') return <Spinner />;
  if (state === 'waiting') return <File />;
  return state === 'failed' ? <TriangleAlert className={style.failed} /> : <Check className={style.saved} />;
}
