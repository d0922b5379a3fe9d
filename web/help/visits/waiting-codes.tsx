/*
 * Lists support codes that are still waiting, with their mode, length and time of making, and a
 * button to cancel them. The codes come from the parent, and a clock that ticks once a second
 * takes a code off the list when its time runs out, without asking the server. When no code is
 * left, the whole section disappears.
 */
import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { SupportCode } from '#shared/records/support-visits.ts';
import { supportModeLabels } from '#shared/vocabulary/support-visits.ts';
import { shortTimeText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { onThisClock } from '#web/foundation/server-clock.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate, withDots } from '#web/foundation/words.ts';
import { useCancelSupportCode } from './use-visit-action.ts';
import { hoursText, supportCodeStateLabels } from './visit-words.ts';
import style from './visits.module.css';

/** The codes that still let somebody in, and whose digits the page does not show. */
export function WaitingCodes({
  codes,
  heldId,
}: {
  codes: readonly SupportCode[];
  heldId: string | undefined;
}) {
  // The clock ticks while the parent hands over codes, even if none of them is waiting; with an
  // empty list no timer runs.
  const now = useNow(codes.length > 0);
  // One mutation serves the whole list, so while one code is being cancelled the buttons of the
  // other rows look busy too.
  const cancelling = useCancelSupportCode();
  // The state alone is not enough: a code may still say “waiting” after its time ran out, until
  // newer data comes. `onThisClock` brings the server's time to the device's clock, so that it can
  // be compared with `now`. An undefined `heldId` leaves no code out.
  const waiting = codes.filter(
    ({ id, state, expiresAt }) =>
      state === 'waiting' && id !== heldId && onThisClock(Date.parse(expiresAt)) > now,
  );
  if (waiting.length === 0) return null;
  return (
    <section tabIndex={-1} className={panel.panel} aria-labelledby="waiting-codes">
      <header className={panel.head}>
        <h2 id="waiting-codes">{translate('Waiting codes')}</h2>
      </header>
      <ul aria-label={translate('Waiting codes')} className={classes(panel.rows, style.codes, style.visits)}>
        {waiting.map(({ id, mode, hours, state, createdAt }) => (
          <li key={id}>
            <span>
              {withDots([
                translate(supportModeLabels[mode]),
                hoursText(hours),
                translate('made {time}', { time: shortTimeText(createdAt) }),
              ])}
            </span>
            <Badge tone="warn">{translate(supportCodeStateLabels[state])}</Badge>
            <Button
              variant="ghost"
              size="sm"
              icon={<X />}
              busy={cancelling.isPending}
              onClick={() => cancelling.mutate(id)}
            >
              {translate('Cancel')}
            </Button>
          </li>
        ))}
      </ul>
    </section>
  );
}

function useNow(isTicking: boolean): number {
  // `Date.now` is passed without being called, so React calls it once for the first state and not
  // at each draw.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!isTicking) return undefined;
    const timer = setInterval(() => setNow(Date.now()), 1000);
    // Stops the timer when ticking ends or the section goes away.
    return () => clearInterval(timer);
  }, [isTicking]);
  return now;
}
