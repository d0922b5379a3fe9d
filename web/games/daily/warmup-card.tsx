/*
 * Shows the day's warm-up: either a run in progress, or today's state with the best score and a
 * small chart of recent days. Pressing start copies the loaded warm-up into `running`, and
 * `WarmupRun` works from that copy until it calls `onDone`. After that the card again follows the
 * query, whose `today` decides between the result and the start button.
 */
import { useState } from 'react';
import type { DailyWarmup } from '#shared/records/recess.ts';
import { warmupHistoryDays, warmupPuzzlesPerDay } from '#shared/vocabulary/games.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { focusSection } from '../jump-to-section.ts';
import { useRecessTime } from '../queries.ts';
import { isRecessTimeUsedUp, useRecessHeartbeat } from '../time/recess-time.tsx';
import style from './daily.module.css';
import { useDailyWarmup } from './queries.ts';
import { WarmupRun } from './warmup-run.tsx';

/** Eight quick puzzles for the person alone. */
export function WarmupCard() {
  const { data: warmup } = useDailyWarmup();
  // As it was when they began: the page may read tomorrow's meanwhile.
  const [running, setRunning] = useState<DailyWarmup | null>(null);
  // Active just while a run is open; looking at the result or the history does not count as
  // playing.
  useRecessHeartbeat(running !== null);
  // Stands after the hooks, which have to run in the same order on each render.
  if (!warmup) return null;
  return (
    <section id="recess-warmup" aria-labelledby="warmup-title" className={panel.panel}>
      <header className={panel.head}>
        <h2 id="warmup-title" tabIndex={-1}>
          {translate('Brain Warm-up')}
        </h2>
      </header>
      <div className={style.card}>
        <p>{translate('Eight quick puzzles a day. Just for you: nobody else sees this.')}</p>
        {running ? (
          <WarmupRun
            {...running}
            onDone={() => {
              setRunning(null);
              // The run and the control that had the focus are gone by now, so the focus goes to
              // the section.
              focusSection('recess-warmup');
            }}
          />
        ) : (
          <>
            <Today warmup={warmup} onStart={() => setRunning(warmup)} />
            <p className={text.muted}>
              {translate('Your best: {best}.', {
                best: warmup.best === null ? translate('none yet') : scoreText(warmup.best),
              })}
            </p>
            <History {...warmup} />
          </>
        )}
      </div>
    </section>
  );
}

const total = warmupPuzzlesPerDay;
const scoreText = (score: number) => translate('{score} of {total}', { score, total });

/**
 * A result for today comes before the time limit, so the score stays visible when the time is used
 * up. The limit only keeps a run from starting: this component is not rendered during one, so a
 * run that has begun goes on.
 */
function Today({ warmup: { today }, onStart }: { warmup: DailyWarmup; onStart: () => void }) {
  const { data: time } = useRecessTime();
  if (today) {
    return (
      <div>
        <p className={style.result}>
          {translate('Today: {score} of {total} right, in {seconds} seconds.', { ...today, total })}
        </p>
        <p>{translate('Come back tomorrow for a new set.')}</p>
      </div>
    );
  }
  if (isRecessTimeUsedUp(time)) return <p>{translate('Your Recess time for today is used up.')}</p>;
  return (
    <div>
      <Button onClick={onStart}>{translate("Start today's warm-up")}</Button>
    </div>
  );
}

/** The newest stands at the end. Days without a result leave no gap. */
function History({ recent }: Pick<DailyWarmup, 'recent'>) {
  // Without results there is no chart, not even an empty one.
  if (recent.length === 0) return null;
  // Days are compared as text, which puts dates such as 2026-02-28 and 2026-03-01 in order. The
  // comparison never calls two entries equal and the day is also the key, so each day may occur
  // once. The negative slice keeps the newest.
  const days = recent.toSorted((a, b) => (a.day < b.day ? -1 : 1)).slice(-warmupHistoryDays);
  // The missing places are filled with empty bars in front, so the chart keeps its width: with
  // room for 14 and 3 results, 11 empty ones come first. A score of 6 out of 8 fills 75% of the
  // height.
  const count = days.length;
  return (
    <div
      role="img"
      aria-label={
        count === 1
          ? translate('Your score for the last day')
          : translate('Your scores for the last {count} days', { count })
      }
      className={style.history}
    >
      {Array.from({ length: warmupHistoryDays - count }, (_, place) => (
        // oxlint-disable-next-line react/no-array-index-key -- they are all alike
        <span key={place} />
      ))}
      {days.map(({ day, score }) => (
        <span key={day} title={translate('{day}: {score} of {total}', { day, score, total })}>
          <i style={{ blockSize: `${(score / total) * 100}%` }} />
        </span>
      ))}
    </div>
  );
}
