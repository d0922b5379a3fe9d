/*
 * Lists the person's organizations as buttons and carries out the switch when one is pressed. One
 * hook holds the switch: a press marks it as busy, does the work, reports a failure as a toast and
 * frees the rows again. While it runs, the rows are disabled and the pressed one says so. Pressing
 * the current organization first asks the server whether it is still the active one.
 */
import { Check, Plus } from 'lucide-react';
import { useRef, useState } from 'react';
import { Link, useNavigate } from 'react-router';
import { countText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { placeIn, useUnreadMessages } from '../organizations.ts';
import { loadMe } from '../root/queries.ts';
import { useSwitchOrganization } from '../root/switch-organization.ts';
import style from './phone-layout.module.css';

/** The person's organizations; a press works in another one. */
export function PhoneOrganizations() {
  const { me } = useMe();
  const unread = useUnreadMessages();
  const [switchingTo, switchTo] = useSwitch();
  return (
    <>
      {me.organizations.map(({ id, name, role, guest }) => {
        // When no organization is set, no row is marked as current.
        const isCurrent = id === me.organization?.id;
        // An organization missing from the map counts as 0 and gets no badge.
        const count = unread.get(id) ?? 0;
        return (
          <PlainButton
            key={id}
            className={classes(panel.row, style.row)}
            aria-current={isCurrent || undefined}
            disabled={switchingTo !== null}
            onClick={() => void switchTo(id)}
          >
            <Avatar name={name} seed={id} size={28} square />
            <span className={panel.text}>
              <b className={text.clip}>{name}</b>
              <small>{switchingTo === id ? translate('Switching…') : placeIn(role, guest)}</small>
            </span>
            {count > 0 && (
              <span role="img" aria-label={translate('{n} unread', { n: count })} className={controls.count}>
                {countText(count)}
              </span>
            )}
            {isCurrent && <Check role="img" aria-label={translate('Current')} aria-hidden={false} />}
          </PlainButton>
        );
      })}
      <Link to="/app/new-organization" className={classes(panel.row, style.action)}>
        <Plus />
        {translate('New organization or workspace')}
      </Link>
    </>
  );
}

/** The organization that a switch is under way to, and the function that begins one. */
function useSwitch(): [string | null, (organizationId: string) => Promise<void>] {
  const { me, refresh } = useMe();
  const switchOrganization = useSwitchOrganization();
  const navigate = useNavigate();
  const tellFailure = useFailureToast();
  // A ref changes at once, while state reaches the rows with the next render. The ref turns away a
  // second press, and the state draws the result.
  const isBusy = useRef(false);
  const [switchingTo, setSwitchingTo] = useState<string | null>(null);

  // Failures of the work are caught and told here, so the rows can call this without waiting for
  // it or handling a rejection.
  async function switchTo(organizationId: string) {
    // The second of two quick presses comes before the rows are disabled.
    if (isBusy.current) return;
    isBusy.current = true;
    setSwitchingTo(organizationId);
    try {
      // If the page shows the bakery and the session is still there, refreshing is enough. If
      // another window moved the session to the choir, the check fails and the bakery is switched
      // to like any other. An error while asking also lands in the catch below.
      if (organizationId === me.organization?.id && (await isStillActive(organizationId))) {
        // The person's data is fresh before the start page opens.
        await refresh();
        // Replaces the history entry, so going back does not return to this list.
        await navigate('/app', { replace: true });
      } else await switchOrganization(organizationId);
    } catch (error) {
      tellFailure(error);
    }
    // Reached after success and after a caught failure alike; without it one failed switch would
    // leave the rows disabled.
    isBusy.current = false;
    setSwitchingTo(null);
  }
  return [switchingTo, switchTo];
}

/** Another window may have switched the person's session meanwhile. */
const isStillActive = async (organizationId: string) => (await loadMe()).organization?.id === organizationId;
