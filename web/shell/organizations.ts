/** What the sidebar and the phone's screens tell about the person's organizations. */
import type { MemberRole } from '#shared/vocabulary/membership.ts';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { useFirstDrawn } from '#web/foundation/first-moments.tsx';
import { useMe } from '#web/foundation/me.tsx';
import { roleLabel } from '#web/foundation/people.tsx';
import { useOrgUnread } from '#web/foundation/queries.ts';
import { translate } from '#web/foundation/words.ts';

/** What the person is in an organization. */
export const placeIn = (role: MemberRole, isGuest = false): string =>
  isGuest ? translate('Guest') : roleLabel(role);

/** The unread messages of each of the person's organizations, by its id. */
export function useUnreadMessages(): ReadonlyMap<string, number> {
  const active = useMe().me.organization?.id;
  const everywhere = useUnreadElsewhere();
  const side = useChatSidebar().data;
  if (!side || !active) return everywhere ?? new Map();
  // What the sidebar shows is newer.
  const counted = [...side.channels, ...side.direct].filter(({ notify }) => notify !== 'muted');
  return new Map(everywhere).set(
    active,
    counted.reduce((sum, { unread }) => sum + unread, 0),
  );
}

/** Whether messages wait in an organization other than the active one. */
export function useNewsElsewhere(): boolean {
  const active = useMe().me.organization?.id;
  return [...(useUnreadElsewhere() ?? [])].some(([id, count]) => id !== active && count > 0);
}

/** Nobody is asked for the only one: the sidebar has its messages. */
function useUnreadElsewhere(): ReadonlyMap<string, number> | undefined {
  const hasOthers = useMe().me.organizations.length > 1;
  return useOrgUnread(useFirstDrawn() && hasOthers).data;
}
