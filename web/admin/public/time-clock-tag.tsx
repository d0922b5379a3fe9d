/*
 * Shows a small coloured tag with a colleague's working status, found by membership id among the
 * people of the time tracker. The tooltip adds the time since when it holds, if that is known.
 */
import { type TimeStatus, timeStatusLabels } from '#shared/vocabulary/time-tracker.ts';
import { inEnglish } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import tones from '#web/foundation/look/tones.module.css';
import { useTimePeople } from '../time-tracker/queries.ts';
import style from './time-clock-tag.module.css';

/**
 * Being off has no tone here, and the tag then falls back to style.off. As a Record it has to name
 * every status, so a new one does not compile until it is added.
 */
const statusTones: Record<TimeStatus, string | undefined> = {
  on_clock: tones.good,
  on_break: tones.lemon,
  on_leave: tones.lilac,
  off: undefined,
};

/**
 * Written in the language and time zone of the browser, so two people may read different hours for
 * the same moment.
 */
const timeTagTime = (time: string) =>
  new Date(time).toLocaleTimeString(undefined, { hour: 'numeric', minute: '2-digit' });

/** Whether a colleague is at work, beside their name; nothing when the time tracker does not know them. */
export function TimeClockTag({ membershipId }: { membershipId: string | undefined }) {
  const person = useTimePeople().byMember.get(membershipId ?? '');
  if (!person) return null;
  const { status, since } = person;
  const label = timeStatusLabels[status];
  const title = label + (since ? inEnglish(' since ') + timeTagTime(since) : '') + inEnglish(', from Halvo Time');
  return (
    <span className={classes(style.tag, statusTones[status] ?? style.off)} title={title}>
      {label}
    </span>
  );
}
