/*
 * Shows the daily ladder in one of three states: the result with a way to post it, a note that the
 * time is used up, or the climb itself. The server's ladder and the steps kept on the device meet
 * in `useClimb`, and what it returns is both drawn here and handed to `LadderClimb` together with
 * its setter. Streak, best and result come from the server's ladder.
 */
import type { DailyLadder } from '#shared/records/recess.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { useRecessTime } from '../queries.ts';
import { isRecessTimeUsedUp, useRecessHeartbeat } from '../time/recess-time.tsx';
import style from './daily.module.css';
import { LadderClimb } from './ladder-climb.tsx';
import { PostLadder } from './post-ladder.tsx';
import { useDailyLadder } from './queries.ts';
import { useClimb } from './use-climb.ts';

/** One word becomes another, a letter at a time. Everybody on the team has the same two. */
export function DailyLadderCard() {
  const { data } = useDailyLadder();
  // `Ladder` is a component of its own because its hooks need a loaded ladder, and hooks may not
  // be called conditionally.
  return data ? <Ladder ladder={data} /> : null;
}

/**
 * The time limit holds back a climb without steps; one that has begun can still be finished.
 * `LadderClimb` is keyed by the climb's day, so going from yesterday's ladder to today's mounts it
 * anew and drops its errors.
 */
function Ladder({ ladder }: { ladder: DailyLadder }) {
  const { streak, best, result } = ladder;
  const { data: time } = useRecessTime();
  const [climb, change] = useClimb(ladder);
  // Words and par are taken from the climb and not from `ladder`, as the climb may be yesterday's
  // with other words.
  const { from, to, par, steps, isYesterdays } = climb;
  const isDone = result?.done === true;
  // Active from the first step until today's result is there. Taking back the last remaining step
  // turns it off again.
  useRecessHeartbeat(steps.length > 0 && !isDone);
  return (
    <section id="recess-daily-ladder" aria-labelledby="daily-ladder-title" className={panel.panel}>
      <header className={panel.head}>
        <h2 id="daily-ladder-title" tabIndex={-1}>
          {translate('Daily Word Ladder')}
        </h2>
      </header>
      <div className={style.card}>
        <div>
          <p>
            {translate('Change {from} into {to}, one letter at a time. Par is {par} steps.', {
              from,
              to,
              par,
            })}
          </p>
          <p className={text.muted}>
            {translate('Streak: {streak}. Best: {best}.', {
              streak: streak === 1 ? translate('1 day') : translate('{count} days', { count: streak }),
              best: best === null ? translate('none yet') : stepsText(best),
            })}
          </p>
        </div>
        {isDone ? (
          <>
            <div className={style.done}>
              <p>
                {result.steps === 1
                  ? translate('Done in 1 step.')
                  : translate('Done in {count} steps.', { count: result.steps })}
              </p>
              <p aria-hidden="true">{'■'.repeat(result.steps)}</p>
            </div>
            <PostLadder day={ladder.day} />
          </>
        ) : isRecessTimeUsedUp(time) && steps.length === 0 ? (
          <p>{translate('Your Recess time for today is used up.')}</p>
        ) : (
          <LadderClimb key={climb.day} climb={climb} isYesterdays={isYesterdays} onChange={change} />
        )}
      </div>
    </section>
  );
}

const stepsText = (count: number) =>
  count === 1 ? translate('1 step') : translate('{count} steps', { count });
