/*
 * Shows how the Sibbo minutes stand, either in full with a headline, a meter and the person's own
 * minutes, or compact as the notice alone. MinutesBanner decides once whether the minutes are over
 * and passes that on, so headline, colour, meter and notice follow the same answer. MinutesNotice
 * then picks one text, and takes it from noMinutesText where nothing is left.
 */
import type { MinutesAllowance } from '#shared/records/meetings.ts';
import { dayOfUtc, formatNumber } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import tones from '#web/foundation/look/tones.module.css';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { minutesHeadline } from '../times.ts';
import style from './list.module.css';

type MinutesBannerProps = {
  m: MinutesAllowance;
  /** Only what the person has to know. */
  compact?: boolean;
  /** The server refused a new meeting. */
  refused?: boolean;
};

/** `resetsAt`: without it they come back on the 1st. */
export const noMinutesText = (resetsAt: string | null): string =>
  resetsAt
    ? translate(
        'You have used all your Sibbo minutes for this month, so a new meeting can’t start yet. They come back on {day}. Nothing you recorded is lost, and your summaries are still here.',
        { day: dayOfUtc(resetsAt) },
      )
    : translate(
        'You have used all your Sibbo minutes for this month, so a new meeting can’t start yet. They come back on the 1st. Nothing you recorded is lost, and your summaries are still here.',
      );

export function MinutesBanner({ m, compact = false, refused = false }: MinutesBannerProps) {
  // A refusal counts as over even where the loaded allowance does not say so.
  const over = m.over || refused;
  // Compact mode draws nothing but the notice, so the whole box stays away while minutes remain
  // and m.warning is unset.
  if (compact && !over && !m.warning) return null;
  // A total of 0 counts as used up, since 0 / 0 would give NaN as a width. 30 of 120 gives 25, and
  // 130 of 120 stays at 100, so the bar keeps inside its meter.
  const percent = m.total === 0 ? 100 : Math.min(100, (m.used / m.total) * 100);
  return (
    <div role="status" className={classes(style.minutes, (over || m.warn) && tones[over ? 'bad' : 'warn'])}>
      {!compact && <b>{minutesHeadline({ ...m, over })}</b>}
      {!compact && !over && (
        <span className={style.meter} aria-hidden="true">
          <i style={{ inlineSize: `${percent}%` }} />
        </span>
      )}
      {!compact && m.own && (
        <dl>
          <dt>{translate('Your own minutes')}</dt>
          <dd>
            {translate('{left} of {total} left', {
              left: formatNumber(m.own.left),
              total: formatNumber(m.own.included),
            })}
          </dd>
        </dl>
      )}
      <MinutesNotice m={m} over={over} />
    </div>
  );
}

function MinutesNotice({ m, over }: { m: MinutesAllowance; over: boolean }) {
  if (over) return <Notice kind="info">{noMinutesText(m.resetsAt ?? null)}</Notice>;
  if (m.warning === '100') {
    return (
      <Notice kind="warn">
        {translate(
          'You have used all of your own Sibbo minutes this month. A meeting already running always finishes.',
        )}
      </Notice>
    );
  }
  // What gets past here is a warning other than '100', or m.warn alone; both read the 80% text.
  if (!m.warning && !m.warn) return null;
  return (
    <Notice kind="warn">
      {translate(
        'You have used 80% of your Sibbo minutes this month. A meeting already running always finishes.',
      )}
    </Notice>
  );
}
