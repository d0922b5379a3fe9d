/*
 * Lists suggested next steps, each with a way to its ticket if it has one and, for those who may
 * work on tickets, a way to dismiss it. Both can settle the move, as 'done' or 'dismissed', but
 * only dismissing shows a busy button and an error. Nothing here takes an entry out of the list:
 * it goes once `moves` comes without it.
 */
import { useMutation } from '@tanstack/react-query';
import { useNavigate } from 'react-router';
import type { CheckinMove } from '#shared/records/qimo-reviews.ts';
import text from '#web/foundation/look/text.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { settleMove } from './queries.ts';
import style from './review.module.css';

type CheckinMovesPanelProps = { moves: readonly CheckinMove[]; checkinId: string };

/** The next steps that the weekly check-in suggested. */
export function CheckinMovesPanel({ moves, checkinId }: CheckinMovesPanelProps) {
  const navigate = useNavigate();
  const canWork = useCan()('ticket.work');
  // One mutation serves the whole list, so its `variables` tell which row is busy. When a second
  // row is dismissed while the first is under way, the busy mark moves to the second.
  const dismissing = useMutation({ mutationFn: (id: string) => settleMove(checkinId, id, 'dismissed') });
  // Stands after the hooks, because React needs the same ones to run in each render, also when the
  // list becomes empty.
  if (moves.length === 0) return <p className={style.over}>{translate('All done here.')}</p>;
  return (
    <>
      <ErrorNotice error={dismissing.error} />
      <ul className={style.entries}>
        {moves.map(({ id, text: said, ticket }) => (
          <li key={id}>
            <p dir="auto">{translateSaid(said)}</p>
            {ticket && (
              <p className={text.muted}>
                #{ticket.number} <bdi>{ticket.subject}</bdi>
              </p>
            )}
            <div className={style.buttons}>
              {ticket && (
                <Button
                  size="sm"
                  variant="secondary"
                  onClick={() => {
                    // Whoever goes there does not wait for it.
                    if (canWork) settleMove(checkinId, id, 'done').catch(() => {});
                    // Without 'ticket.work' the ticket still opens, but the move is not settled.
                    void navigate(`/app/tickets/${ticket.id}`);
                  }}
                >
                  {translate('Open the ticket')}
                </Button>
              )}
              {canWork && (
                <Button
                  size="sm"
                  variant="ghost"
                  busy={dismissing.isPending && dismissing.variables === id}
                  onClick={() => dismissing.mutate(id)}
                >
                  {translate('Dismiss')}
                </Button>
              )}
            </div>
          </li>
        ))}
      </ul>
    </>
  );
}
