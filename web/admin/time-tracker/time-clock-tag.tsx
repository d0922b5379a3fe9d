import { type TimeStatus, timeStatusLabels } from '#shared/vocabulary/time-tracker.ts';
import { inEnglish } from '#shared/words.ts';
import type { OfConversation } from '#web/chat/public/in-chat.ts';
import { shortTimeText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import tones from '#web/foundation/look/tones.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useTimePeople } from './queries.ts';
import style from './time-clock-tag.module.css';

const statusTones: Record<TimeStatus, string | undefined> = {
  on_clock: tones.good,
  on_break: tones.lemon,
  on_leave: tones.lilac,
  off: undefined,
};

/** Whether a colleague is at work, beside their name; nothing when the time tracker does not know them. */
export function TimeClockTag({ membershipId }: { membershipId: string | undefined }) {
  const person = useTimePeople().byMember.get(membershipId ?? '');
  if (!person) return null;
  const { status, since } = person;
  const label = timeStatusLabels[status];
  const title =
    label + (since ? inEnglish(' since ') + shortTimeText(since) : '') + inEnglish(', from Halvo Time');
  return (
    <span className={classes(style.tag, statusTones[status] ?? style.off)} title={title}>
      {label}
    </span>
  );
}

/** The same of whom one writes with, in the head of a direct conversation. */
export function DirectMemberBadge({ conversation: { members } }: OfConversation) {
  const me = useMe().me.membership?.id;
  const other = members.find(({ membershipId }) => membershipId !== me)?.membershipId;
  const isKnown = useTimePeople().byMember.has(other ?? '');
  if (!isKnown) return null;
  return (
    <>
      {' · '}
      <TimeClockTag membershipId={other} />
    </>
  );
}
