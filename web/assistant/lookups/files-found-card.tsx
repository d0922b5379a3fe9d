/*
 * Lists found files as one radio group in two parts, matches first and then those found through
 * words in a picture, with buttons below that act on the chosen file. The choice is kept as a key
 * and looked up in the hits at each render, so there is a chosen file whenever there are hits.
 * “Open” runs a mutation that shows or saves the file, and the other buttons send a question to
 * the chat. Choosing another file also clears the error of the last opening.
 */
import { useMutation } from '@tanstack/react-query';
import { type ReactNode, useId, useState } from 'react';
import { type Word, wordKey } from '#shared/words.ts';
import { isViewerFile } from '#web/files/public/file-groups.ts';
import { saveStoredFile } from '#web/files/public/save-stored-file.ts';
import { useFileViewer } from '#web/files/public/viewer-place.tsx';
import { wasRefused } from '#web/foundation/api.ts';
import text from '#web/foundation/look/text.module.css';
import { useIsGuest } from '#web/foundation/me.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { errorText } from '#web/foundation/ui/errors.ts';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { ownWords } from '../own-words.ts';
import { openFoundFile } from '../queries.ts';
import type { CardProps } from './card-props.ts';
import { type FoundFile, fileNameWithoutExtension, fileSourceLine } from './file-source-line.ts';
import { LockLine, LookupChip, LookupChips, LookupFrame } from './frame.tsx';
import style from './lookups.module.css';

/** The files that an answer speaks of. One of them is chosen, and the buttons are about that one. */
export function FilesFoundCard({ card: { data }, busy, onAsk }: CardProps<'files.search'>) {
  const { hits, more, unread } = data;
  const [chosenId, setChosenId] = useState<string | null>(null);
  // Shared as the name of all radios in this card, and unique to it, so that a second card in the
  // same chat does not take away this one's selection.
  const group = useId();
  const opening = useOpening();
  const best = hits.filter(({ fromPicture }) => !fromPicture);
  const pictures = hits.filter(({ fromPicture }) => fromPicture);
  // Before anything is pressed chosenId is null and matches no key, so the first match is chosen,
  // or the first picture where there are only pictures. The same happens if the chosen file is no
  // longer among the hits. Undefined is left for an empty list alone, which the next step handles.
  const chosen = hits.find((file) => keyOf(file) === chosenId) ?? best[0] ?? pictures[0];
  if (!chosen) {
    return (
      <LookupFrame title={translate('Files Sibbo found')}>
        <p>{translate('No file like that yet.')}</p>
        {unread > 0 && <p className={`${text.small} ${text.muted}`}>{unreadText(unread)}</p>}
      </LookupFrame>
    );
  }

  const { name, fileId, place } = chosen;
  // The name is for the words of the question; place and id say which file is meant, even where
  // two files share a name.
  const ask = (words: Word) => onAsk(ownWords(words, { file: name }), { kind: 'file', place, id: fileId });
  // Both parts draw their rows here, so they share one group name and one choice. Comparing by
  // identity works because chosen is taken from the same hits array as the rows.
  const rows = (files: readonly FoundFile[]) =>
    files.map((file) => (
      <FileRow
        key={keyOf(file)}
        file={file}
        group={group}
        isChosen={file === chosen}
        onChoose={() => {
          setChosenId(keyOf(file));
          // An error belongs to the file that was tried; without the reset it would stay on show
          // under the newly chosen one.
          opening.reset();
        }}
      />
    ));
  // Undefined when all hits are pictures, and the first part is then left out. Its heading is the
  // name of the first match and stays so when another row is chosen.
  const [first] = best;
  return (
    <section className={style.card}>
      <div role="radiogroup" aria-label={translate('Files Sibbo found')} className={style.files}>
        {first && (
          <Group title={fileNameWithoutExtension(first.name)} tag={translate('Best match')}>
            {rows(best)}
          </Group>
        )}
        {pictures.length > 0 && (
          <Group title={translate('Also in pictures')} note={translate('words read from the photo')}>
            {rows(pictures)}
          </Group>
        )}
      </div>
      <LockLine>{translate('Only files you can open yourself')}</LockLine>
      {opening.isError && (
        <Notice kind="error">
          {wasRefused(opening.error)
            ? translate("That file can't be opened any more.")
            : errorText(opening.error)}
        </Notice>
      )}
      <LookupChips label={name}>
        <Button size="sm" variant="secondary" busy={opening.isPending} onClick={() => opening.mutate(chosen)}>
          {translate('Open')}
        </Button>
        <LookupChip disabled={busy} onClick={() => ask(wordKey('Send {file} again'))}>
          {translate('Send again')}
        </LookupChip>
        <LookupChip disabled={busy} onClick={() => ask(wordKey('Attach {file} to my reply'))}>
          {translate('Attach to a reply')}
        </LookupChip>
        {place !== 'crm' && (
          <LookupChip disabled={busy} onClick={() => ask(wordKey('Save {file} to the client in Halvo CRM'))}>
            {translate('Attach to the client in CRM')}
          </LookupChip>
        )}
      </LookupChips>
      {more && (
        <p className={`${text.small} ${text.muted}`}>
          {translate('There are more. Add a name or a date to narrow it down.')}
        </p>
      )}
      {opening.viewer}
    </section>
  );
}

/**
 * An id is taken to be unique within its place only, so the place is part of the key. It serves
 * both as React key and as the stored choice, which must be built the same way.
 */
const keyOf = ({ place, fileId }: FoundFile) => `${place} ${fileId}`;

const unreadText = (n: number): string =>
  n === 1
    ? translate('1 file is still being read. Pictures, scans and big files are read at night.')
    : translate('{n} files are still being read. Pictures, scans and big files are read at night.', { n });

/** What the viewer shows opens there, with a way back to the chat; everything else is saved. */
function useOpening() {
  // Whether the viewer can show a file depends on the person too, so the guest flag goes into that
  // test.
  const isGuest = useIsGuest();
  const { open, viewer } = useFileViewer();
  const opening = useMutation({
    mutationFn: async ({ place, fileId }: FoundFile) => {
      // The found entry has just place and id to go by; the file to show or save is fetched on
      // each press. A failure here or while saving rejects the mutation and ends up in the card's
      // notice.
      const { file } = await openFoundFile({ place, fileId });
      if (isViewerFile(file, isGuest)) open({ files: [file], start: 0 });
      else await saveStoredFile(file);
    },
  });
  // viewer has to be rendered by the caller, as FilesFoundCard does at its end; otherwise open()
  // would have nowhere to show the file.
  return { ...opening, viewer };
}

type GroupProps = { title: string; tag?: string; note?: string; children: ReactNode };

function Group({ title, tag, note, children }: GroupProps) {
  // Ties the heading to its group for screen readers; useId keeps the two parts from sharing an
  // id.
  const titleId = useId();
  return (
    <div role="group" aria-labelledby={titleId}>
      <header>
        <h3 id={titleId} dir="auto">
          {title}
        </h3>
        {tag && <Badge tone="good">{tag}</Badge>}
        {note && <small>{note}</small>}
      </header>
      {children}
    </div>
  );
}

type FileRowProps = { file: FoundFile; group: string; isChosen: boolean; onChoose: () => void };

/**
 * The label wraps the radio, so a press anywhere on the row chooses the file. The radio is
 * controlled: it moves only once onChoose has changed the card's state.
 */
const FileRow = ({ file, group, isChosen, onChoose }: FileRowProps) => (
  <label>
    <input type="radio" name={group} checked={isChosen} onChange={onChoose} />
    <i data-place={file.place} />
    <span>
      <b dir="auto">{file.name}</b>
      <small dir="auto">{fileSourceLine(file)}</small>
      {file.line && <span dir="auto">{translate('“…{line}…”', { line: file.line })}</span>}
    </span>
  </label>
);
