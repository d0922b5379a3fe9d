import { matchMeetingFollowUps } from '#shared/vocabulary/tasks.ts';
import { translate } from '#web/foundation/words.ts';

/** A task's title as people read it: the server names the one that gathers what is left of a meeting. */
export function followUpTitle(title: string): string {
  const followUps = matchMeetingFollowUps(title);
  if (!followUps) return title;
  return followUps.n === null
    ? translate('Follow-ups from the meeting')
    : translate('Follow-ups from the meeting ({n})', { n: followUps.n });
}
