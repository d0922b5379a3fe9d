/*
 * Shows a presented board inside a call, or a text in its place while there is nothing to show.
 * Members open the board by its id through `useBoardInCall`, and the key that comes back is what
 * `BoardView` works with. Guests send no request and get a line with the board's name.
 */
import type { CallPresenting } from '#shared/records/calls.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useBoardInCall } from '../queries.ts';
import { BoardView } from '../screen/board-view.tsx';
import style from './call-board.module.css';

type Props = {
  presenting: Pick<CallPresenting, 'boardId' | 'name' | 'boardPerson'>;
  /** This person presents it. */
  mine: boolean;
};

/** A board that somebody presents in a call. Everyone works on it, and follows the presenter's view. */
export function CallBoard({ presenting: { boardId = '', name = '', boardPerson }, mine }: Props) {
  const isGuest = useIsGuest();
  // Without a `boardId` the default '' keeps the query from running, and a member goes on seeing
  // the loading text.
  const { data: opened, error } = useBoardInCall(boardId, !isGuest);
  if (opened) {
    // Another key builds the view anew, so no screen state passes from one board to the next. The
    // presenter has nobody to follow, hence undefined.
    return (
      <div className={style.board}>
        <BoardView
          key={opened.key}
          boardKey={opened.key}
          boardId={opened.boardId}
          inCall
          followPerson={mine ? undefined : boardPerson}
        />
      </div>
    );
  }
  return (
    <div className={style.instead}>
      {isGuest ? (
        <p role="status">
          {translate('A Lumra board is being presented: {name}. Only people in this vavado can see it.', {
            name,
          })}
        </p>
      ) : error ? (
        <ErrorNotice error={error} />
      ) : (
        <Loading label={translate('Opening the board...')} />
      )}
    </div>
  );
}
