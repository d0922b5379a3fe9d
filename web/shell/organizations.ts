/** What the sidebar and the phone's screens tell about the person's organizations. */
import type { MemberRole } from '#shared/vocabulary/membership.ts';
import { useMe } from '#web/foundation/me.tsx';
import { roleLabel } from '#web/foundation/people.tsx';
import { useOrgUnread } from '#web/foundation/queries.ts';
import { translate } from '#web/foundation/words.ts';

/** What the person is in an organization. */
export const placeIn = (role: MemberRole, isGuest: boolean): string =>
  isGuest ? translate('Guest') : roleLabel(role);

/** Whether messages wait in an organization other than the active one. */
export function useNewsElsewhere(): boolean {
  const active = useMe().me.organization?.id;
  const unread = useOrgUnread().data ?? [];
  return [...unread].some(([id, count]) => id !== active && count > 0);
}
