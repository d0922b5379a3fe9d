/*
 * Follows a batch of reply drafts from the first request to the end, and offers what can be done
 * with the result. The batch is polled through replyBatchQuery until it is done, and each render
 * derives its lists and buttons from the latest copy. HowFar words the overall progress, while
 * Mark and About show the state of each ticket. Two mutations act on the outcome: one drops the
 * drafts, the other marks tickets done that need no reply. Which tickets were marked is known only
 * to this component, so that is lost when it unmounts.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { Check } from 'lucide-react';
import { useState } from 'react';
import { Link } from 'react-router';
import type { ReplyBatch, ReplyBatchItem } from '#shared/records/qimo-asks.ts';
import { wasRefused } from '#web/foundation/api.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { postTicketBulk } from '#web/tickets/public/bulk.ts';
import style from './ask.module.css';
import { askTicketCount } from './phrases.ts';
import { dropReplies, replyBatchQuery } from './queries.ts';

/** Where drafts are checked and sent. */
const DRAFTS = '/app/ketto-ai?open=drafts';
/**
 * For drafts flagged unsure; the panel links here separately from the other drafts.
 */
const UNSURE_DRAFTS = '/app/ketto-ai?view=decide&open=drafts_check';

type ReplyBatchPanelProps = {
  /**
   * The batch as it was when the panel opened. It seeds the query and gives the id; later states
   * come from polling.
   */
  batch: ReplyBatch;
  /** The person goes to another page. */
  onLeave: () => void;
};

/** Reply drafts while they are written. They are written on when nobody looks. */
export function ReplyBatchPanel({ batch: begun, onLeave }: ReplyBatchPanelProps) {
  const toast = useToast();
  // The starting batch is the query's initial data, so there is something to show on the first
  // render. After a failed poll, the last data stays available beside the error.
  const { data: polled, error } = useQuery(replyBatchQuery(begun));
  const dropping = useMutation({ mutationFn: () => dropReplies(begun.id) });
  // Tickets marked done from this panel. The batch items keep the state no_reply, so this set is
  // what hides their button and adds the note "Done".
  const [marked, setMarked] = useState<ReadonlySet<string>>(new Set());
  // Once a drop has succeeded its answer takes precedence, so a poll can't bring back the state
  // from before the drop.
  const batch = dropping.data ?? polled;
  const { items, done, dropped } = batch;
  // Serves both the button on a single ticket and the one for all; the ids passed to mutate tell
  // them apart while it is pending.
  const marking = useMutation({
    // Where the customer has written since, it may need a reply after all.
    mutationFn: (ids: readonly string[]) =>
      postTicketBulk([{ ids: [...ids], action: 'done' }], readIn(items)),
    // Only tickets that weren't skipped count as marked. For ids a, b and c with b skipped, a and
    // c join the set, b keeps its button, and the toast says that some could not be marked.
    onSuccess: ({ skipped }, ids) => {
      const left = new Set(skipped.map(({ id }) => id));
      setMarked((before) => new Set([...before, ...ids.filter((id) => !left.has(id))]));
      toast(left.size > 0 ? translate('Some could not be marked done.') : translate('Marked done'));
    },
  });
  const drafted = items.filter(({ state }) => state === 'drafted');
  // A subset of drafted, and the two lengths decide the links. With 5 drafted and 2 unsure, both
  // links show and the closer look is secondary; with all 5 unsure, it is the only link and
  // becomes primary.
  const unsure = drafted.filter((item) => item.unsure);
  const unmarked = items.filter(({ state, ticketId }) => state === 'no_reply' && !marked.has(ticketId));
  const without = items.filter(({ state }) => state === 'skipped' || state === 'failed');
  // A batch without drafts has nothing to check or drop. After a drop, dropped is a number, even
  // if it is 0, and the buttons go away.
  const isReady = done && dropped === null && drafted.length > 0;
  return (
    <div aria-live="polite" className={style.panel}>
      <HowFar batch={batch} isStopped={!done && wasRefused(error)} />
      <ul className={style.items}>
        {items.map((item) => (
          <li key={item.ticketId}>
            <Mark state={item.state} />
            <span>
              {item.number !== null && (
                <>
                  <Link to={`/app/tickets/${item.ticketId}`} className={text.link} onClick={onLeave}>
                    #{item.number}
                  </Link>{' '}
                </>
              )}
              <span dir="auto">{item.subject}</span>
              <About
                item={dropped === null ? item : { ...item, unsure: false }}
                isMarked={marked.has(item.ticketId)}
              />
            </span>
            {item.state === 'no_reply' && !marked.has(item.ticketId) && (
              <Button
                variant="secondary"
                size="sm"
                disabled={marking.isPending}
                busy={marking.isPending && isOnly(marking.variables, item.ticketId)}
                onClick={() => marking.mutate([item.ticketId])}
              >
                {translate('Mark done')}
              </Button>
            )}
          </li>
        ))}
      </ul>
      {isReady && (
        <div className={style.buttons}>
          {unsure.length < drafted.length && (
            <Link to={DRAFTS} className={buttonLook()} onClick={onLeave}>
              {translate('Check and send them')}
            </Link>
          )}
          {unsure.length > 0 && (
            <Link
              to={UNSURE_DRAFTS}
              className={buttonLook({ variant: unsure.length < drafted.length ? 'secondary' : 'primary' })}
              onClick={onLeave}
            >
              {unsure.length === 1
                ? translate('1 needs a closer look')
                : translate('{n} need a closer look', { n: unsure.length })}
            </Link>
          )}
          <Button variant="ghost" busy={dropping.isPending} onClick={() => dropping.mutate()}>
            {translate('Drop these drafts')}
          </Button>
        </div>
      )}
      {done && unmarked.length > 1 && (
        <Button
          variant="secondary"
          busy={marking.isPending && marking.variables.length > 1}
          onClick={() => marking.mutate(unmarked.map(({ ticketId }) => ticketId))}
        >
          {translate('Mark these done')}
        </Button>
      )}
      <ErrorNotice error={marking.error} />
      {done && without.length > 0 && (
        <p className={text.soft}>
          {translate('{what} without a draft; the reason is beside each.', {
            what: askTicketCount(without.length),
          })}
        </p>
      )}
      <ErrorNotice error={dropping.error} />
    </div>
  );
}

/**
 * Maps each ticket to its readAt, which goes along with the bulk request so that changes made
 * since can be noticed. Items without one are left out. The "as const" makes each pair a tuple,
 * which the Map constructor needs.
 */
const readIn = (items: readonly ReplyBatchItem[]) =>
  new Map(items.flatMap(({ ticketId, readAt }) => (readAt === null ? [] : [[ticketId, readAt] as const])));

/**
 * Tells whether the pending request is for this ticket alone, so that only its own button looks
 * busy. The ids are undefined until the first mutate.
 */
const isOnly = (ids: readonly string[] | undefined, id: string) => ids?.length === 1 && ids[0] === id;

/**
 * The order of the cases matters: stopped comes first, because a stopped batch is also not done
 * and would otherwise look as if it were still being written. A dropped batch is done too, so it
 * is told apart before the normal ending.
 */
function HowFar({ batch: { items, done, dropped }, isStopped }: { batch: ReplyBatch; isStopped: boolean }) {
  const count = (...states: readonly string[]) => items.filter(({ state }) => states.includes(state)).length;
  const n = count('drafted');
  if (isStopped) {
    return (
      <Notice kind="warn">
        {translate(
          'Halvo Qimo stopped before it finished. The drafts it wrote are on their tickets; ask again for the others.',
        )}
      </Notice>
    );
  }
  // Only drafted items count as done here. With 5 items, of which 2 are drafted, 1 needs no reply,
  // 1 is being written and 1 is waiting, it reads "2 done, 2 to go", so the two numbers needn't
  // add up to the total.
  if (!done) {
    return (
      <p className={style.writing}>
        <Spinner />
        <span>
          {translate(
            'Halvo Qimo is writing {total} {words}: {done} done, {togo} to go. You can close this; it keeps writing.',
            {
              total: items.length,
              words: items.length === 1 ? translate('reply draft') : translate('reply drafts'),
              done: n,
              togo: count('waiting', 'writing'),
            },
          )}
        </span>
      </p>
    );
  }
  // Null means that no drop took place, whereas 0 means that one did and removed nothing. With 5
  // drafted and 3 dropped, the notice adds that changed or sent drafts were left alone.
  if (dropped !== null) {
    return (
      <Notice kind="ok">
        {translate('Dropped {n} {drafts}.', {
          n: dropped,
          drafts: dropped === 1 ? translate('draft') : translate('drafts'),
        })}
        {dropped < n && ` ${translate('Drafts someone changed or sent were left alone.')}`}
      </Notice>
    );
  }
  return (
    <Notice kind="ok">
      {n === 0 && translate('No drafts were written.')}
      {n === 1 && translate('1 reply draft is ready. Nothing was sent: check each one, then send it.')}
      {n > 1 &&
        translate('{n} reply drafts are ready. Nothing was sent: check each one, then send it.', { n })}
    </Notice>
  );
}

/**
 * The plain dot covers the remaining states: waiting, no reply needed, skipped and failed. The
 * words beside it, from About, tell them apart where there is a reason.
 */
function Mark({ state }: { state: ReplyBatchItem['state'] }) {
  if (state === 'drafted') return <Check className={style.drafted} />;
  if (state === 'writing') return <Spinner />;
  return <i className={style.dot} />;
}

/**
 * Gives the notes after the subject, each behind a dot. For no_reply the reason becomes part of a
 * sentence; in other states it stands alone. A marked ticket may read "No reply needed · Done".
 */
function About({ item: { state, reason, unsure }, isMarked }: { item: ReplyBatchItem; isMarked: boolean }) {
  const why = reason && translateSaid(reason);
  const noReply = why
    ? translate('No reply needed: {reason}', { reason: why })
    : translate('No reply needed');
  // Notes that don't apply are falsy and render nothing. The text is also the key, so two notes of
  // one item must not be the same.
  const notes = [
    state === 'no_reply' ? noReply : why,
    isMarked && translate('Done'),
    unsure && translate('Halvo Qimo is unsure: check this one closely'),
  ];
  return notes.map(
    (note) =>
      note && (
        <span key={note} className={text.muted}>
          {' · '}
          {note}
        </span>
      ),
  );
}
