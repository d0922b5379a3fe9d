/*
 * Draws the boxes beside the one selected note: one for voting, one for the ticket or task it is
 * linked to. NoteBoxes picks the note and decides which boxes apply, and BesideNote places them
 * and follows the viewport, so that panning does not render the boxes themselves again. Votes go
 * through the board store as ops, while ticking a link is a request of its own, with its own busy
 * and error state.
 */
import { useMutation } from '@tanstack/react-query';
import { Check, Minus, Plus } from 'lucide-react';
import { type CSSProperties, type ReactNode, useMemo } from 'react';
import { Link } from 'react-router';
import type { Box, Point } from '#shared/boards/item-geometry.ts';
import { boardRights } from '#shared/boards/rights.ts';
import { boxOnScreen } from '#shared/boards/view.ts';
import type { BoardLink } from '#shared/records/boards.ts';
import { CrmLinkTo } from '#web/crm/public/crm-link-to.tsx';
import { Button, buttonLook, IconButton } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate, withDots } from '#web/foundation/words.ts';
import { stageSize } from '../canvas/stage-size.ts';
import { tickLink, useBoardLinks } from '../queries.ts';
import type { BoardStore } from '../store/board-store.ts';
import { votesOf } from '../store/content.ts';
import { useBoardState } from '../store/use-board-state.ts';
import { writtenBox } from '../writing/look-closer.ts';
import style from './note-boxes.module.css';
import { selectedNote } from './selected-note.ts';

type Props = {
  store: BoardStore;
  boardId: string;
  /** The item whose text is being written. */
  editing: string | null;
  /** Visitors see no tickets. */
  publicMode: boolean;
};

/** What one can do with the selected note, beside it. */
export function NoteBoxes({ store, boardId, editing, publicMode }: Props) {
  const noteId = useBoardState(store, selectedNote);
  // A board without a number of votes, or with zero, counts as one without voting.
  const hasVotes = useBoardState(
    store,
    (state) => boardRights(state).canVote && (state.board?.votesPerPerson ?? 0) > 0,
  );
  const isFromChat = useBoardState(store, ({ board }) => board?.fromChat === true && !board.finished);
  // Links are asked for only by members, and only while a board from chat is unfinished.
  const { data: links } = useBoardLinks(boardId, !publicMode && isFromChat);
  // `isFromChat` is asked again here, so that links which are already loaded give no box once the
  // board is finished.
  const link = isFromChat ? links?.find(({ itemId }) => itemId === noteId) : undefined;
  if (!noteId || (!hasVotes && !link)) return null;
  return (
    <BesideNote store={store} itemId={noteId} isWritten={noteId === editing}>
      {hasVotes && <NoteVoteBox store={store} itemId={noteId} />}
      {link && <NoteLinkBox boardId={boardId} link={link} />}
    </BesideNote>
  );
}

type BesideNoteProps = { store: BoardStore; itemId: string; isWritten: boolean; children: ReactNode };

/** Moves with the view, and is therefore apart. */
function BesideNote({ store, itemId, isWritten, children }: BesideNoteProps) {
  // The item can be gone from the store while this is still drawn; the boxes then fall back to 0,
  // 0 instead of failing.
  const item = useBoardState(store, ({ items }) => items.get(itemId));
  const viewport = useBoardState(store, (state) => state.viewport);
  const { x, y } = item
    ? placeBeside((isWritten ? writtenBox : boxOnScreen)(viewport, item))
    : { x: 0, y: 0 };
  return (
    // The board's own left and right are the same in every language.
    <div className={style.boxes} style={{ '--x': `${x}px`, '--y': `${y}px` } as CSSProperties}>
      {children}
    </div>
  );
}

/** As wide as the boxes are, in screen pixels. */
const BOX_WIDTH = 192;
const GAP = 8;

/** At the note's right, or under it where there is no room. */
function placeBeside({ x, y, w, h }: Box): Point {
  // On a stage 1000 wide, a note with x 700 and w 100 gives 808, and 808 + 192 is just 1000, so
  // the boxes stand at its right. With w 110 it would be 1010: they go under the note at x 618,
  // their right edge on the note's.
  const right = x + w + GAP;
  return right + BOX_WIDTH <= stageSize().width ? { x: right, y } : { x: x + w - BOX_WIDTH, y: y + h + GAP };
}

export function NoteVoteBox({ store, itemId }: { store: BoardStore; itemId: string }) {
  const me = useBoardState(store, (state) => state.me?.personId);
  const canVote = useBoardState(store, (state) => boardRights(state).canVote);
  const cap = useBoardState(store, ({ board }) => board?.votesPerPerson);
  const items = useBoardState(store, (state) => state.items);
  // The cap holds for all items in the store together and not for this note, so one's own votes
  // are counted over all of them.
  const used = useMemo(() => (me ? votesOf(items.values(), me) : 0), [items, me]);
  const note = items.get(itemId);
  if (note?.kind !== 'note' || note.deleted || !me || cap === undefined) return null;
  const mine = note.data.votes[me] ?? 0;
  // Asked here as well as in NoteBoxes: without the right to vote the numbers stay readable and
  // both buttons are off.
  const isPossible = canVote && cap > 0;
  const vote = (delta: 1 | -1) => store.commit([{ type: 'vote', id: itemId, delta }]);
  return (
    <div role="group" aria-label={translate('Your votes on this note')} className={style.votes}>
      <IconButton
        size="sm"
        label={translate('Take a vote back')}
        icon={<Minus />}
        disabled={!isPossible || mine === 0}
        onClick={() => vote(-1)}
      />
      <output aria-live="polite">{mine}</output>
      <IconButton
        size="sm"
        label={translate('Vote for this note')}
        icon={<Plus />}
        disabled={!isPossible || used >= cap}
        onClick={() => vote(1)}
      />
      <small>{translate('{n} of {cap} left', { n: Math.max(0, cap - used), cap })}</small>
    </div>
  );
}

export function NoteLinkBox({ boardId, link }: { boardId: string; link: BoardLink }) {
  // A `url` that begins with a slash opens through the router, any other through CrmLinkTo, and
  // without one there is no link to open.
  const { itemId, kind, done, canTick, url } = link;
  // Sends the state that is wanted, not a toggle. `done` comes from the link, so the button
  // changes its words only when the link itself does.
  const tick = useMutation({ mutationFn: () => tickLink(boardId, itemId, !done) });
  return (
    <div
      role="group"
      aria-label={kind === 'ticket' ? translate('Ticket') : translate('Task')}
      className={style.link}
    >
      <Button
        size="sm"
        variant={done ? 'secondary' : 'primary'}
        icon={<Check />}
        disabled={!canTick}
        busy={tick.isPending}
        onClick={() => tick.mutate()}
      >
        {done ? withDots([translate('Done'), translate('Reopen')]) : translate('Mark done')}
      </Button>
      {url?.startsWith('/') && (
        <Link to={url} className={buttonLook({ variant: 'ghost', size: 'sm' })}>
          {translate('Open')}
        </Link>
      )}
      {url && !url.startsWith('/') && (
        <CrmLinkTo href={url} className={buttonLook({ variant: 'ghost', size: 'sm' })}>
          {translate('Open')}
        </CrmLinkTo>
      )}
      <ErrorNotice error={tick.error} />
    </div>
  );
}
