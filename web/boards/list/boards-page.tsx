/*
 * Lists an organization's boards, open ones apart from finished ones, and starts what can be done
 * with them: make one, open it, show it on a TV, delete it. The settings decide first whether the
 * list or a notice that boards are switched off appears. The list component holds the state for
 * the two dialogs and the pending TV code, and each card only reports back through callbacks or
 * shows the button it is handed. Both making a board and showing one on a TV end by navigating to
 * that board.
 */
import { useMutation } from '@tanstack/react-query';
import { Plus, Trash2, TvMinimal } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Link, useNavigate } from 'react-router';
import { boardFormatLabels } from '#shared/boards/templates.ts';
import type { BoardSummary } from '#shared/records/boards.ts';
import { formatBoardCode } from '#shared/vocabulary/boards.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { notePlace } from '#web/foundation/note-place.ts';
import { useVavadoSettings } from '#web/foundation/queries.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { NewBoard } from '../public/new-board.tsx';
import { showOnTv, useBoards } from '../queries.ts';
import style from './boards-page.module.css';
import { DeleteBoardDialog } from './delete-board-dialog.tsx';
import { FormatPreview } from './format-preview.tsx';
import { usePendingTvCode } from './pending-tv-code.ts';

/** The boards of the organization. */
export function LumraPage() {
  const { data: settings, isFetched } = useVavadoSettings();
  // Compared strictly with false: while the settings are still undefined the page does not claim
  // that boards are off, but renders the list with `isOn` false.
  const isOff = settings?.lumra === false;
  return isOff ? (
    <>
      <Head />
      <Notice kind="info">{translate('Lumra is switched off in this vavado.')}</Notice>
    </>
  ) : (
    <Boards isOn={isFetched} />
  );
}

function Head({ actions }: { actions?: ReactNode }) {
  return (
    <PageHead
      title={translate('Lumra')}
      lead={translate('Boards for teams to work on together: notes, pens, shapes and numbers, live.')}
      actions={actions}
    />
  );
}

/** `isOn`: false until it is known whether the organization has switched them off. */
function Boards({ isOn }: { isOn: boolean }) {
  const navigate = useNavigate();
  // Governs only the button for a new board; whether a card offers deletion comes from the board's
  // own `canManage`.
  const mayMake = useCan()('ticket.work');
  const { data: list, error } = useBoards(isOn);
  const [isMaking, setIsMaking] = useState(false);
  const tv = usePendingTvCode();
  const showing = useMutation({
    // Board and code travel as the mutation's variables, which is how the list later knows which
    // card's button is busy while all of them are disabled.
    mutationFn: ({ boardId, code }: { boardId: string; code: string }) => showOnTv(boardId, code),
    onMutate: notePlace,
    // The third argument is what `notePlace` returned when the mutation began. The code is
    // forgotten after any success, but somebody who has gone elsewhere meanwhile is not pulled to
    // the board.
    onSuccess: (_, { boardId }, isStillHere) => {
      tv.forget();
      if (isStillHere()) void navigate(`/app/lumra/${boardId}`);
    },
  });
  // Holds the board whose deletion is being asked about; null means that no question is open.
  const [deleting, setDeleting] = useState<BoardSummary | null>(null);
  // Both lists are empty until the answer arrives, so the empty state below also checks `list`
  // before it says that no boards are open.
  const open = list?.boards.filter(({ finished }) => !finished) ?? [];
  const past = list?.boards.filter(({ finished }) => finished) ?? [];
  // Null stands for no limit, and also for a list that has not arrived; neither counts as full.
  const most = list?.limits.openBoards ?? null;
  // Boards that come from a meeting do not use up the limit. With a limit of 3 and 4 open boards,
  // 2 of them from meetings, 2 count and another can be made.
  const isFull = most !== null && open.filter(({ fromMeeting }) => !fromMeeting).length >= most;
  // False instead of a button when the person may not make boards or the limit is reached, so it
  // renders as nothing both in the head and in the empty state. While the list loads the button is
  // there but disabled, as the limit is not known yet.
  const newBoard = mayMake && !isFull && (
    <Button icon={<Plus />} disabled={!list} onClick={() => setIsMaking(true)}>
      {translate('New board')}
    </Button>
  );
  return (
    <>
      <Head actions={newBoard} />
      <div className={style.page}>
        {isFull && (
          <Notice kind="info">
            {translate('Your vavado already has {n} boards open. Finish one to start another.', { n: most })}
          </Notice>
        )}
        {tv.code && (
          <Notice kind="info">
            {translate('Pick a board to show on the TV with code {code}.', {
              // On one line.
              code: formatBoardCode(tv.code).replace(' ', '\u00A0'),
            })}{' '}
            <Button variant="ghost" size="sm" onClick={tv.forget}>
              {translate('Cancel')}
            </Button>
          </Notice>
        )}
        <ErrorNotice error={error ?? showing.error} />
        {!list && !error && <SkeletonRows rows={4} />}
        {list && open.length === 0 && (
          <EmptyState
            tint="lilac"
            title={translate('No boards open')}
            text={translate(
              'Start a board for a meeting, a planning session, a review or a class. People can join by link or code without an account.',
            )}
            action={newBoard}
          />
        )}
        {open.length > 0 && (
          <section tabIndex={-1} aria-labelledby="open-boards">
            <h2 id="open-boards">{translate('Open boards')}</h2>
            <ul className={style.boards}>
              {open.map((board) => (
                <BoardCard key={board.id} board={board} onDelete={() => setDeleting(board)}>
                  {tv.code && !board.draft && (
                    <Button
                      size="sm"
                      icon={<TvMinimal />}
                      className={style.onTv}
                      disabled={showing.isPending}
                      busy={showing.isPending && showing.variables.boardId === board.id}
                      onClick={() => showing.mutate({ boardId: board.id, code: tv.code ?? '' })}
                    >
                      {translate('Show on the TV')}
                    </Button>
                  )}
                </BoardCard>
              ))}
            </ul>
          </section>
        )}
        {past.length > 0 && (
          <section tabIndex={-1} aria-labelledby="past-boards">
            <h2 id="past-boards">{translate('Past boards')}</h2>
            <p className={text.muted}>
              {translate(
                'Boards that have finished stay here to look at. You can still save them as a picture or a PDF.',
              )}
            </p>
            <ul className={style.boards}>
              {past.map((board) => (
                <BoardCard key={board.id} board={board} onDelete={() => setDeleting(board)} />
              ))}
            </ul>
          </section>
        )}
      </div>
      <DeleteBoardDialog
        board={deleting && { id: deleting.id, isFinished: deleting.finishedAt !== null }}
        onClose={() => setDeleting(null)}
      />
      <NewBoard
        open={isMaking}
        onClose={() => setIsMaking(false)}
        onMade={(id) => {
          // The dialog's state lives here, so it is closed here before the page moves on to the
          // new board.
          setIsMaking(false);
          void navigate(`/app/lumra/${id}`);
        }}
      />
    </>
  );
}

/**
 * `children` is a place for an extra action between the link and the delete button; open boards
 * put the TV button there.
 */
type CardProps = { board: BoardSummary; onDelete: () => void; children?: ReactNode };

function BoardCard({ board, onDelete, children }: CardProps) {
  // A finished board without `finishedAt` shows `updatedAt` as its time instead. The number of
  // people is shown only on a board that is not finished and has somebody on it.
  const { id, title, format, finished, finishedAt, finishedByName, peopleNow, updatedAt, canManage, draft } =
    board;
  // A format that is not among the labels gives undefined, and the card then leaves out both
  // preview and label. `hasOwn` also keeps an inherited name such as 'toString' from passing as a
  // format.
  const label = Object.hasOwn(boardFormatLabels, format) ? boardFormatLabels[format] : undefined;
  return (
    <li className={style.board}>
      <Link to={`/app/lumra/${id}`}>
        {label && <FormatPreview format={format} />}
        <span className={style.text}>
          <b dir="auto" title={title}>
            {title}
          </b>
          <small>
            {label && <span className={style.format}>{translate(label)}</span>}
            {draft && <span>{translate('Draft · only you see it')}</span>}
            {!finished && peopleNow > 0 && (
              <span className={style.here}>{translate('{n} here now', { n: peopleNow })}</span>
            )}
          </small>
          <small>
            {finished
              ? translate('Finished {when}', { when: formatDateTime(finishedAt ?? updatedAt) })
              : translate('Updated {when}', { when: formatDateTime(updatedAt) })}
            {finished && finishedByName && (
              <span>{translate('Finished by {name}', { name: finishedByName })}</span>
            )}
          </small>
        </span>
      </Link>
      {children}
      {finished && <PastBoardPdfLine board={board} />}
      {canManage && (
        <IconButton
          className={style.delete}
          label={translate('Delete board')}
          icon={<Trash2 />}
          onClick={onDelete}
        />
      )}
    </li>
  );
}

/** What became of the PDF of a board that has finished. */
function PastBoardPdfLine({ board }: { board: BoardSummary }) {
  const { pdfWanted, pdfPosted, pdfProblem } = board;
  // The general words step in when the board has no place, so the sentences below can be
  // completed.
  const place = board.place?.name ?? translate('the chosen chat');
  // The link needs the conversation's id, so a posted PDF whose place is absent falls through to
  // plain words.
  if (pdfPosted && board.place) {
    return (
      <Link to={`/app/chat/${board.place.conversationId}`} className={style.pdf}>
        {translate('PDF in {place}', { place })}
      </Link>
    );
  }
  // The order matters: a posted PDF wins over everything, and a problem is named only for one that
  // is wanted and not posted. Wanted, with neither of the two problems, it reads as on its way.
  const words = () => {
    if (pdfPosted) return translate('PDF sent to a chat');
    if (!pdfWanted) return translate('No PDF was sent');
    if (pdfProblem === 'no_room') return translate('PDF not sent: no room in your storage');
    if (pdfProblem === 'no_place') return translate('PDF not sent: pick where it goes');
    return translate('The PDF is on its way to {place}', { place });
  };
  return <p className={style.pdf}>{words()}</p>;
}
