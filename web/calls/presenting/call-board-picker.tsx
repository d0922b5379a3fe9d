/*
 * Lists the boards that can be presented, offers to make a new one, and puts the chosen one before
 * the call. A press in the list and a board just made end in the same mutation, which opens the
 * board first and then presents it. While it runs, the sheet's own buttons are disabled. Success
 * closes the sheet through onDone, and a failure leaves it open with a message.
 */
import { useMutation } from '@tanstack/react-query';
import { Plus, SquareKanban } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { Call } from '#shared/records/calls.ts';
import { openBoardForCall, useBoards } from '#web/boards/public/boards.ts';
import { NewBoard } from '#web/boards/public/new-board.tsx';
import { ApiError } from '#web/foundation/api.ts';
import controls from '#web/foundation/look/controls.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { Button, PlainButton } from '#web/foundation/ui/button.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { calls } from '../store/calls.ts';
import style from './call-file-picker.module.css';

/** The boards that are open, or a new one, to show everybody in the call. */
export function CallBoardPicker({ call, onDone }: { call: Call; onDone: () => void }) {
  const { data: list, error } = useBoards(true);
  const [isMaking, setMaking] = useState(false);
  // A ref, not state: the mutation must read the value as it is after its first await, not as it
  // was in the render that started it.
  const isHere = useRef(true);
  useEffect(() => {
    // Set again on every mount. Strict Mode runs the cleanup once and then the effect anew, and
    // without this line the ref would stay false and no board would be presented.
    isHere.current = true;
    return () => {
      isHere.current = false;
    };
  }, []);
  const presenting = useMutation({
    mutationFn: async (boardId: string) => {
      // The presenter's own view then begins at once.
      await openBoardForCall(boardId);
      // Whoever has closed the sheet meanwhile has called it off.
      if (isHere.current) await calls.presentBoard(boardId);
    },
    onSuccess: onDone,
  });
  const isBusy = presenting.isPending;
  // Empty both before the list arrives and when nothing is open, so the hint below also asks
  // whether there is a list.
  const open = list?.boards.filter(({ finished, draft }) => !finished && !draft) ?? [];
  const most = list?.limits.openBoards ?? null;
  const mayMake = useCan()('ticket.work');
  // Boards from a meeting are listed but do not count. With a limit of 3, two ordinary boards and
  // two from a meeting still leave room for one. Without a known limit it is never full.
  const isFull = most !== null && open.filter(({ fromMeeting }) => !fromMeeting).length >= most;
  return (
    <div className={style.boards}>
      {isFull ? (
        <Notice kind="info">
          {translate('Your vavado already has {n} boards open. Finish one to start another.', { n: most })}
        </Notice>
      ) : (
        mayMake && (
          <Button icon={<Plus />} disabled={isBusy || !list} onClick={() => setMaking(true)}>
            {translate('New board')}
          </Button>
        )
      )}
      {isBusy && <Loading label={translate('Opening the board...')} />}
      {presenting.error && (
        <Notice kind="error">
          {presenting.error instanceof ApiError
            ? presenting.error.message
            : translate('The board could not be presented.')}
        </Notice>
      )}
      {!list && (error ? <ErrorNotice error={error} /> : <Loading />)}
      {list && open.length === 0 && (
        <p className={fields.hint}>{translate('No boards open. Start a new one.')}</p>
      )}
      {open.length > 0 && (
        <section className={style.files}>
          <h3>{translate('Open boards')}</h3>
          <ul>
            {open.map(({ id, title }) => (
              <li key={id}>
                <PlainButton
                  className={controls.rowButton}
                  disabled={isBusy}
                  onClick={() => presenting.mutate(id)}
                >
                  <SquareKanban />
                  <span dir="auto">{title}</span>
                </PlainButton>
              </li>
            ))}
          </ul>
        </section>
      )}
      <Button variant="secondary" disabled={isBusy} onClick={onDone}>
        {translate('Cancel')}
      </Button>
      <NewBoard
        open={isMaking}
        place={call.callOnly ? undefined : call.conversationId}
        onClose={() => setMaking(false)}
        onMade={(boardId) => {
          setMaking(false);
          // A new board is presented right away, without a second choice in the list.
          presenting.mutate(boardId);
        }}
      />
    </div>
  );
}
