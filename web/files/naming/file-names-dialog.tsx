/*
 * Gets suggested names when the dialog opens, puts them into rows that can be edited, and renames
 * files on request. Files that the server does not read are first drawn as small pictures in the
 * browser; when all of them are done, one request goes out for everything. Pictures, suggestions,
 * typing and the results of saving all land in `rows`, through updates that start from the newest
 * rows, so a late answer does not undo what was typed meanwhile.
 */
import { useMutation } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useId, useState } from 'react';
import { atMost } from '#shared/at-most.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { splitFileName } from '#shared/vocabulary/files.ts';
import { dataAddress } from '#web/foundation/data-address.ts';
import text from '#web/foundation/look/text.module.css';
import { isAskingConsent, needsQimoConsent } from '#web/foundation/qimo-consent.ts';
import { useStore } from '#web/foundation/store.ts';
import { useAskToLeave } from '#web/foundation/ui/ask-to-leave.tsx';
import { BesidePage } from '#web/foundation/ui/beside-page.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { thumbUrl } from '../public/file-addresses.ts';
import type { UploadItem, Uploads } from '../public/sending/uploads.ts';
import { type NamingContext, type NamingPicture, suggestNames } from '../queries.ts';
import { FileNameRow, type NameRow } from './file-name-row.tsx';
import style from './file-names.module.css';
import { canNameFile, isDrawnHere, isReadByServer, namingPicture } from './naming-picture.ts';

export type NamedItem = UploadItem & { file: FileInfo };

type FileNamesDialogProps = {
  uploads: Uploads;
  items: readonly NamedItem[];
  context: NamingContext;
  onClose: () => void;
};

/**
 * `stem` starts out equal to `present`, so a row counts as unchanged until a suggestion or typing
 * alters it.
 */
function rowOf({ key, name, file }: NamedItem): NameRow {
  const { stem, ext } = splitFileName(name);
  const look = canNameFile(file) ? 'looking' : 'cannot';
  const picture = isReadByServer(file) && file.viewable ? thumbUrl(file) : undefined;
  return { key, file, present: stem, stem, ext, isTouched: false, look, picture };
}

/**
 * An emptied box keeps the old name, and spaces at the ends do not count: for `plan`, typing `
 * plan ` changes nothing.
 */
const isChanged = ({ stem, present }: NameRow) => stem.trim() !== '' && stem.trim() !== present;

/** Shows what Halvo Qimo would call each file. Nothing is renamed until the person says so. */
export function FileNamesDialog({ uploads, items, context, onClose }: FileNamesDialogProps) {
  const titleId = useId();
  const toast = useToast();
  // Read from `items` once. Another array would start the drawing below again but leave these
  // rows, so the caller has to keep the same one while the dialog is open.
  const [rows, setRows] = useState(() => items.map(rowOf));
  // Null until drawing is over, which keeps the dialog busy. Afterwards it lets Try again send the
  // same pictures without drawing them anew.
  const [drawn, setDrawn] = useState<readonly NamingPicture[] | null>(null);
  const change = (key: string, changed: (row: NameRow) => Partial<NameRow>) =>
    setRows((all) => all.map((row) => (row.key === key ? { ...row, ...changed(row) } : row)));

  const asking = useMutation({
    mutationFn: async (pictures: readonly NamingPicture[]) => {
      // Leaves out files that the server does not read and that gave no picture either.
      const ids = items.flatMap(({ file }) =>
        isReadByServer(file) || pictures.some(({ fileId }) => fileId === file.id) ? file.id : [],
      );
      // With nothing to look at no request is made, and the empty answer counts as success.
      return ids.length > 0 ? suggestNames(ids, context, pictures) : { suggestions: [], sample: false };
    },
    onSuccess: ({ suggestions }) =>
      setRows((all) =>
        all.map((row) => {
          if (row.look === 'cannot') return row;
          const name = suggestions.find(({ fileId }) => fileId === row.file.id)?.name;
          if (!name) return { ...row, look: 'none' };
          // The file keeps its own ending, whatever ending the suggestion has.
          const suggestion = splitFileName(name).stem;
          // Typing wins over a late suggestion: an untouched box takes it, a touched one keeps its
          // text and the row offers it as a link.
          return { ...row, look: 'named', suggestion, stem: row.isTouched ? row.stem : suggestion };
        }),
      ),
  });
  // As an effect event it sees the newest values without being a dependency. Otherwise a render
  // could abort the drawing and start it again.
  const ask = useEffectEvent((pictures: readonly NamingPicture[]) => {
    setDrawn(pictures);
    asking.mutate(pictures);
  });
  const showPicture = useEffectEvent((file: FileInfo, picture: string | undefined) => {
    // Found by identity, so this needs the very `file` object that stands in `items`.
    const key = items.find((item) => item.file === file)?.key ?? '';
    change(key, () => (picture ? { picture } : { look: 'cannot' }));
  });
  useEffect(() => {
    // Aborted when the dialog goes away or `items` changes. It ends the fetches, and the checks
    // below keep late results out of the rows.
    const left = new AbortController();
    const inTurn = atMost(3);
    const draw = async (file: FileInfo): Promise<NamingPicture[]> => {
      const jpeg = await namingPicture(file, left.signal);
      const address = jpeg && (await dataAddress(jpeg));
      if (left.signal.aborted) return [];
      showPicture(file, address);
      // Only the Base64 behind the comma is sent: `data:image/jpeg;base64,AAAA` becomes `AAAA`.
      return address ? [{ fileId: file.id, data: address.slice(address.indexOf(',') + 1) }] : [];
    };
    const drawAll = async () => {
      const files = items.map(({ file }) => file).filter(isDrawnHere);
      const pictures = await Promise.all(files.map((file) => inTurn(() => draw(file))));
      // A file without a picture gave an empty list, which `flat` drops, so it does not hold up
      // the others.
      if (!left.signal.aborted) ask(pictures.flat());
    };
    void drawAll();
    return () => left.abort();
  }, [items]);

  const saving = useMutation({
    mutationFn: async () => {
      let renamed = 0;
      let failed = 0;
      // One at a time, and a failure does not stop those that follow.
      for (const row of rows.filter(isChanged)) {
        const stem = row.stem.trim();
        try {
          // In the order in which they are shown.
          await uploads.rename(row.key, stem);
          // With `present` moved up to the new name the row no longer counts as changed, so saving
          // again takes only what failed.
          change(row.key, () => ({ present: stem, stem, error: undefined }));
          renamed += 1;
        } catch (error) {
          const told = error instanceof Error && error.message;
          change(row.key, () => ({ error: told || translate('The file could not be renamed.') }));
          failed += 1;
        }
      }
      return { renamed, failed };
    },
    onSuccess: ({ renamed, failed }) => {
      // Stays open while there are errors to read. If 2 of 3 renames work, the toast tells of 2
      // and the third row shows its error.
      if (failed === 0) onClose();
      if (renamed === 0) return;
      toast(renamed === 1 ? translate('1 file renamed.') : translate('{n} files renamed.', { n: renamed }));
    },
  });
  const isSaving = saving.isPending;
  // A request refused for want of consent counts as busy, not as failed, while the person is being
  // asked.
  const isBeingAsked = useStore(isAskingConsent) && needsQimoConsent(asking.error);
  const isBusy = drawn === null || asking.isPending || isBeingAsked;
  // Untouched rows do not count: suggestions alone can be dropped without a question.
  const leaving = useAskToLeave({
    isChanged: rows.some((row) => row.isTouched && isChanged(row)),
    text: translate('What you chose or typed here is not saved yet.'),
    onLeave: onClose,
  });
  // Closing would not stop renames that are underway, so it has to wait for them.
  const close = () => {
    if (!isSaving) leaving.close();
  };
  // Outside of the composer's own form.
  return (
    <BesidePage>
      <Modal open onDismiss={close} labelledBy={titleId} className={style.dialog}>
        <header>
          <h2 id={titleId}>{translate('Names for your files')}</h2>
          <p className={text.soft}>
            {translate(
              'Check each name and change what you like. Nothing is renamed until you choose Use these names.',
            )}
          </p>
          {isBusy && <Loading label={translate('Halvo Qimo is looking at the files…')} />}
          {!isBusy && asking.error && (
            <div className={style.failed}>
              <ErrorNotice error={asking.error} />
              <Button variant="secondary" size="sm" onClick={() => asking.mutate(drawn)}>
                {translate('Try again')}
              </Button>
            </div>
          )}
          {asking.data?.sample && <b>{translate('Sample names: no engine is set up here.')}</b>}
        </header>
        <ul className={style.rows}>
          {rows.map((row) => (
            <FileNameRow
              key={row.key}
              row={row}
              isLooking={isBusy}
              isSaving={isSaving}
              onType={(stem) => change(row.key, () => ({ stem, isTouched: true }))}
            />
          ))}
        </ul>
        <footer>
          <p className={text.muted}>
            {translate(
              'The pictures go to third-party AI providers to suggest names. This uses your vavado’s Halvo Qimo allowance.',
            )}
          </p>
          <Button busy={isSaving} disabled={!rows.some(isChanged)} onClick={() => saving.mutate()}>
            {translate('Use these names')}
          </Button>
          <Button variant="secondary" disabled={isSaving} onClick={close}>
            {translate('Cancel')}
          </Button>
        </footer>
        {leaving.question}
      </Modal>
    </BesidePage>
  );
}
