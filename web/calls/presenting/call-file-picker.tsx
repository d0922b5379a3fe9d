/*
 * Lets someone choose what to present in a call: a file from their chats, one from the device, a
 * photo or a board. CallFilePicker swaps the sheet of files for the sheet of boards. In FileSheet
 * both listed and new files go through work from usePresenting, which gives each run an abort
 * signal, reports busy and error, and closes the sheet on success. New files are uploaded and
 * checked on the way, while listed ones have passed the same check before they show. Unmounting
 * aborts the run under way.
 */
import { useInfiniteQuery } from '@tanstack/react-query';
import { Camera, FileText, Image, Paperclip, Presentation } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { Call } from '#shared/records/calls.ts';
import type { ChatFile } from '#shared/records/chat.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { isPresentable, PRESENTABLE_PICTURE_KINDS } from '#shared/vocabulary/calls.ts';
import { useBoardsEnabled } from '#web/boards/public/boards.ts';
import { ApiError } from '#web/foundation/api.ts';
import { isNativeApp } from '#web/foundation/host.ts';
import controls from '#web/foundation/look/controls.module.css';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, PlainButton } from '#web/foundation/ui/button.tsx';
import { UserError } from '#web/foundation/ui/errors.ts';
import fields from '#web/foundation/ui/fields.module.css';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useSettled } from '#web/foundation/use-settled.ts';
import { translate, withDots } from '#web/foundation/words.ts';
import { CallSheet } from '../public/call-sheet.tsx';
import { chatFilesQuery, uploadToPresent } from '../queries.ts';
import { focusFirst } from '../sheets/person-ticks.tsx';
import { calls } from '../store/calls.ts';
import { callBoards } from './boards.ts';
import style from './call-file-picker.module.css';

/**
 * A filter for the file chooser only, and people can get round it there. What decides is
 * isPresentable, once the file is uploaded.
 */
export const PRESENT_ACCEPT = '.pdf,.ppt,.pptx,.odp,.doc,.docx,.xls,.xlsx,.csv,image/*';
const QUIET_MS = 250;

type CallFilePickerProps = { call: Call; onClose: () => void };

/** What one could show everybody: a file of one's chats, one of this device, a photo, a board. */
export function CallFilePicker({ call, onClose }: CallFilePickerProps) {
  // This goes one way: from the boards, both a choice and Cancel end in onClose, and neither leads
  // back to the files.
  const [isOnBoards, setOnBoards] = useState(false);
  if (isOnBoards) {
    return (
      <CallSheet title={translate('Choose a Lumra board to present')} onClose={onClose} full>
        <callBoards.Picker call={call} onDone={onClose} />
      </CallSheet>
    );
  }
  return <FileSheet call={call} onClose={onClose} onBoards={() => setOnBoards(true)} />;
}

function FileSheet({ call, onClose, onBoards }: CallFilePickerProps & { onBoards: () => void }) {
  const isPhone = usePhoneLayout() || isNativeApp();
  const hasBoards = useBoardsEnabled();
  const [typed, setTyped] = useState('');
  // The query takes the settled words, so it does not change with each key. Trimming comes first,
  // so that a space at either end does not count as a new search.
  const [words] = useSettled(typed.trim(), QUIET_MS);
  // A call without a chat of its own has nothing to put first. No conversation id equals
  // undefined, so all its files land under "From your chats".
  const first = call.callOnly ? undefined : call.conversationId;
  const list = useInfiniteQuery(chatFilesQuery(call.id, words, first));
  const { isBusy, error, work } = usePresenting(onClose);
  // These point to the two hidden file inputs, which the visible buttons click in their place.
  const [device, camera] = [useRef<HTMLInputElement>(null), useRef<HTMLInputElement>(null)];
  // Runs once for the sheet. A failed import is dropped without a message, and choosing goes on.
  useEffect(() => {
    // What draws the pages comes while one chooses.
    import('#web/files/public/pages/pdf.ts').then(
      ({ preparePdfs }) => preparePdfs(),
      () => {},
    );
  }, []);

  // No check is needed here, since the lists hold only files that passed isPresentable.
  const present = (file: FileInfo) => work((signal) => calls.presentFile(file.id, signal));
  // The file is taken out before the input is cleared, because clearing empties input.files too. A
  // chooser closed without a choice gives no file, and nothing starts.
  const presentNew = (input: HTMLInputElement) => {
    const [chosen] = input.files ?? [];
    // So that the same file can be chosen again.
    input.value = '';
    if (!chosen) return;
    work(async (signal) => {
      const file = await uploadToPresent(chosen, signal);
      // The check needs the record that the upload returns, so it cannot come earlier. Its
      // UserError is shown word for word by usePresenting.
      if (!isPresentable(file)) {
        throw new UserError(
          translate('Only PDFs, PowerPoint, Word, Excel files and pictures can be presented.'),
        );
      }
      await calls.presentFile(file.id, signal);
    });
  };
  // Undefined until the first page is there, which is not the same as empty: the one shows loading
  // or the error, the other a hint. The filter runs after paging, so a page can add few rows or
  // none while "More" is still offered.
  const files = list.data?.pages.flatMap((page) => page.files).filter(({ file }) => isPresentable(file));
  const isHere = ({ conversation }: ChatFile) => conversation.id === first;
  const here = files?.filter(isHere) ?? [];
  // The split keeps the order of the query within both groups. Files that a later page brings may
  // join either one.
  const others = files?.filter((file) => !isHere(file)) ?? [];
  return (
    <CallSheet
      title={translate('Choose a file to present')}
      onClose={onClose}
      full
      top={
        <>
          <input
            type="search"
            className={fields.control}
            aria-label={translate('Search files in your chats')}
            placeholder={translate('Search files in your chats')}
            // On a phone the keyboard would cover the list.
            ref={isPhone ? undefined : focusFirst}
            maxLength={120}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
          />
          <div className={style.ways}>
            <Button
              variant="secondary"
              size="sm"
              icon={<Paperclip />}
              disabled={isBusy}
              onClick={() => device.current?.click()}
            >
              {translate('From this device')}
            </Button>
            {hasBoards && (
              <Button
                variant="secondary"
                size="sm"
                icon={<Presentation />}
                disabled={isBusy}
                onClick={onBoards}
              >
                {translate('Lumra board')}
              </Button>
            )}
            {isPhone && (
              <Button
                variant="secondary"
                size="sm"
                icon={<Camera />}
                disabled={isBusy}
                onClick={() => camera.current?.click()}
              >
                {translate('Take a photo')}
              </Button>
            )}
          </div>
          <input
            ref={device}
            type="file"
            hidden
            accept={PRESENT_ACCEPT}
            onChange={({ currentTarget }) => presentNew(currentTarget)}
          />
          <input
            ref={camera}
            type="file"
            hidden
            accept="image/*"
            capture="environment"
            onChange={({ currentTarget }) => presentNew(currentTarget)}
          />
          {isBusy && <Loading label={translate('Getting the file ready…')} />}
          {error !== null && <Notice kind="error">{error}</Notice>}
        </>
      }
    >
      {!files && (list.error ? <ErrorNotice error={list.error} /> : <Loading />)}
      {files?.length === 0 && (
        <p className={fields.hint}>
          {words
            ? translate('Nothing called that.')
            : translate('No files to present yet. Choose one from this device.')}
        </p>
      )}
      <Files title={translate('From this chat')} files={here} disabled={isBusy} onPick={present} />
      <Files
        title={here.length > 0 ? translate('From your other chats') : translate('From your chats')}
        files={others}
        disabled={isBusy}
        onPick={present}
      />
      {list.isFetchNextPageError && <ErrorNotice error={list.error} />}
      {list.hasNextPage && (
        <Button
          variant="secondary"
          size="sm"
          disabled={isBusy}
          busy={list.isFetchingNextPage}
          onClick={() => void list.fetchNextPage()}
        >
          {translate('More')}
        </Button>
      )}
    </CallSheet>
  );
}

/**
 * Receives the signal of its own run and should hand it to whatever it awaits. A rejection becomes
 * the message in the sheet.
 */
type Work = (signal: AbortSignal) => Promise<void>;

/** One choice at a time. Whoever closes the sheet before everybody sees the file has called it off. */
function usePresenting(onDone: () => void): {
  isBusy: boolean;
  error: string | null;
  work: (work: Work) => void;
} {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // A ref, so that the cleanup from the first render still reaches the controller of the latest
  // run.
  const underway = useRef<AbortController>(null);
  useEffect(() => () => underway.current?.abort(), []);
  // Does not refuse a second run by itself: callers must disable their buttons while isBusy is
  // true, as FileSheet does.
  const run = async (work: Work) => {
    const mine = new AbortController();
    underway.current = mine;
    setBusy(true);
    // Clears the message of an earlier try, which would otherwise stand beside the loading sign.
    setError(null);
    try {
      await work(mine.signal);
      // Must come before onDone. Closing the sheet unmounts this hook, and the cleanup would then
      // abort the signal of a choice that has already succeeded.
      underway.current = null;
      // Work may still end normally after an abort. The sheet is gone by then, and onDone must not
      // run for it.
      if (!mine.signal.aborted) onDone();
    } catch (failure) {
      // These two kinds of error carry text that can be shown to people. Anything else gets the
      // general sentence.
      const isTold = failure instanceof ApiError || failure instanceof UserError;
      setError(isTold ? failure.message : translate('The file could not be opened.'));
      // Only a failure makes the buttons usable again. After success they stay disabled until the
      // sheet has gone, so no second choice can slip in.
      setBusy(false);
    }
  };
  return { isBusy, error, work: (work) => void run(work) };
}

type FilesProps = {
  title: string;
  files: readonly ChatFile[];
  disabled: boolean;
  onPick: (file: FileInfo) => void;
};

function Files({ title, files, disabled, onPick }: FilesProps) {
  // Leaves out the heading as well, so an empty group takes no room.
  if (files.length === 0) return null;
  return (
    <section className={style.files}>
      <h3>{title}</h3>
      <ul>
        {files.map(({ file, conversation, by }, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- one file may have been posted twice
          <li key={`${file.id} ${place}`}>
            <PlainButton className={controls.rowButton} disabled={disabled} onClick={() => onPick(file)}>
              {PRESENTABLE_PICTURE_KINDS.includes(file.kind) ? <Image /> : <FileText />}
              <span>
                <span dir="auto" className={text.clip} title={file.name}>
                  {file.name}
                </span>
                <small className={text.clip}>{withDots([conversation.title, by])}</small>
              </span>
            </PlainButton>
          </li>
        ))}
      </ul>
    </section>
  );
}
