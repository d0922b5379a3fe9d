/*
 * Draws the row for a meeting's Lumra board and takes it from proposed through draft to shared.
 * The pack's board state picks both the words and the button: a proposed board is made by
 * confirming its action, and a draft is shared through the ShareBoard dialog. Neither step changes
 * the row directly. Making a board has the pack fetched again, and sharing puts the returned pack
 * in its place, so the row moves on when its `pack` prop does.
 */
import { useMutation } from '@tanstack/react-query';
import { useId, useState } from 'react';
import { Link } from 'react-router';
import type { MeetingLive, ReadyPack, SummaryPlace } from '#shared/records/meetings.ts';
import { actionFailureText, confirmAction, useActionDoneToast } from '#web/assistant/public/press-card.ts';
import { SummaryPlacePicker } from '#web/assistant/public/summary-place-picker.tsx';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import dialogs from '#web/foundation/ui/dialogs.module.css';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { meetingLiveQuery, meetingPackQuery, meetingsApi } from '../queries.ts';
import { recorderController } from '../recorder/controller.ts';
import style from './tasks.module.css';

type BoardRowProps = { meetingId: string; pack: ReadyPack };

/**
 * A board that exists already has a row in any case. A proposed one needs an action to confirm and
 * at least one decision or action to put on it: 0 decisions, 0 actions and 3 open questions give
 * no row.
 */
export const hasBoardRow = ({ board: { state, action }, summary }: ReadyPack): boolean =>
  state !== 'proposed' || (action !== null && summary.decisions + summary.actions > 0);

/** A board of the meeting: it can be made, then approved and shared. */
export function BoardRow({ meetingId, pack }: BoardRowProps) {
  const { state, action, sharedTo, boardId } = pack.board;
  const [isSharing, setSharing] = useState(false);
  const tellDone = useActionDoneToast(() => {});
  const making = useMutation({
    mutationFn: confirmAction,
    // Runs for every answer, including one whose status is `failed`; only `done` gets the toast.
    // Returning the promise keeps `isPending` true until the pack has been fetched again, so the
    // button stays busy until the new state can show.
    onSuccess: (answer) => {
      if (answer.status === 'done') tellDone(answer);
      return appQueryCache.invalidateQueries(meetingPackQuery(meetingId));
    },
  });
  const id = useId();
  // A failure that the server answers with arrives as data and becomes the row's detail. A request
  // that breaks lands in `making.error` and gets its own notice. A new try clears the old data, so
  // an earlier failure does not linger.
  const failed = making.data?.status === 'failed' && actionFailureText(making.data.failure);
  const where = sharedTo && conversationTitle(sharedTo);
  // Title and detail for each board state. A proposed row tells of work under way first, then of a
  // failure, and otherwise counts what would go on the board.
  const texts = {
    draft: [translate('Lumra board ready'), translate('A draft only you can see')],
    shared: [
      translate('Lumra board'),
      where ? translate('Shared to {name}', { name: where }) : translate('Shared with your vavado'),
    ],
    proposed: [
      translate('Make a Lumra board'),
      making.isPending ? translate('Sibbo is laying it out…') : failed || countsText(pack.summary),
    ],
  };
  const [title, detail] = texts[state];
  return (
    <section tabIndex={-1} aria-labelledby={id} className={style.tasks}>
      <header>
        <div>
          <h4 id={id}>{title}</h4>
          <p role="status">{detail}</p>
        </div>
        <div className={style.who}>
          {boardId && (
            <Link
              to={`/app/lumra/${encodeURIComponent(boardId)}`}
              className={buttonLook({ variant: 'secondary', size: 'sm' })}
              onClick={recorderController.close}
            >
              {translate('Open')}
            </Link>
          )}
          {state === 'draft' && (
            <Button size="sm" onClick={() => setSharing(true)}>
              {translate('Approve and share')}
            </Button>
          )}
          {state === 'proposed' && action && (
            <Button
              size="sm"
              variant="secondary"
              busy={making.isPending}
              onClick={() => making.mutate(action.id)}
            >
              {translate('Make board')}
            </Button>
          )}
        </div>
      </header>
      <ErrorNotice error={making.error} />
      {isSharing && <ShareBoard meetingId={meetingId} onClose={() => setSharing(false)} />}
    </section>
  );
}

/**
 * A count of zero becomes false instead of a phrase: 1 decision, 0 actions and 2 questions give '1
 * decision', false and '2 open questions', which withCommas joins.
 */
function countsText({ decisions, actions, questions }: ReadyPack['summary']): string {
  const counts = [
    decisions > 0 &&
      (decisions === 1 ? translate('1 decision') : translate('{n} decisions', { n: decisions })),
    actions > 0 && (actions === 1 ? translate('1 action') : translate('{n} actions', { n: actions })),
    questions > 0 &&
      (questions === 1 ? translate('1 open question') : translate('{n} open questions', { n: questions })),
  ];
  return withCommas(counts);
}

/**
 * Mounted only while open, so each opening starts afresh with no old choice or error.
 */
function ShareBoard({ meetingId, onClose }: { meetingId: string; onClose: () => void }) {
  const id = useId();
  const query = meetingLiveQuery(meetingId);
  // Read once from the cache to suggest the place already known for the meeting. A later answer of
  // the live query does not overwrite what the person picks. Only kind and id are taken over, and
  // without a cached record the choice starts empty.
  const [place, setPlace] = useState<SummaryPlace | null>(() => {
    const known = appQueryCache.getQueryData<MeetingLive>(query.queryKey)?.place;
    return known ? { kind: known.kind, id: known.id } : null;
  });
  const sharing = useMutation({
    // An empty place is sent as null and is a valid choice: the board then goes only to the shared
    // boards, as the hint says.
    mutationFn: () => meetingsApi.shareBoard(meetingId, place),
    // Closing first unmounts this dialog, but the mutation's own callback still runs to its end,
    // so the row gets the new pack.
    onSuccess: (pack) => {
      onClose();
      return showAnswer(meetingPackQuery(meetingId), pack);
    },
  });
  // While the request is under way, dismissing does nothing, so the dialog stays to show an error
  // if sharing fails.
  const close = () => !sharing.isPending && onClose();
  return (
    <Modal open onDismiss={close} labelledBy={id} className={dialogs.confirm}>
      <h2 id={id}>{translate('Approve and share')}</h2>
      <SummaryPlacePicker
        value={place}
        onChange={setPlace}
        label={translate('Where to share it')}
        hint={translate("Leave it empty to only add it to your vavado's boards.")}
        none={translate('Choose a chat')}
      />
      <ErrorNotice error={sharing.error} />
      <div className={dialogs.actions}>
        <Button busy={sharing.isPending} onClick={() => sharing.mutate()}>
          {translate('Approve')}
        </Button>
        <Button variant="secondary" disabled={sharing.isPending} onClick={close}>
          {translate('Cancel')}
        </Button>
      </div>
    </Modal>
  );
}
