/*
 * Shows the active organization as a button, and in its menu the person's organizations with links
 * to settings and to a new one. `OrganizationMenu` holds the state of switching through
 * `useSwitch` and shares it with the button, which says so, and with the items, which are disabled
 * meanwhile. Choosing an item closes the menu and then starts the switch; a failure is told in a
 * toast. The button only marks that there is news elsewhere, while the items carry the number of
 * unread messages for each organization.
 */
import { Building2, Check, ChevronsUpDown, Plus } from 'lucide-react';
import { useId, useState } from 'react';
import { Link } from 'react-router';
import type { Organization } from '#shared/records/me.ts';
import { countText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Menu, type MenuTrigger } from '#web/foundation/ui/menu.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { placeIn, useNewsElsewhere, useUnreadMessages } from '../organizations.ts';
import { useSwitchOrganization } from '../root/switch-organization.ts';
import style from './sidebar.module.css';

/** The active organization, and the way to the others. */
export function OrganizationMenu() {
  // There may be no active organization. `active?.id` is then undefined, so no item is marked as
  // current and choosing any of them switches.
  const { organizations, organization: active, varnoGuest } = useMe().me;
  const unread = useUnreadMessages();
  const hasNewsElsewhere = useNewsElsewhere();
  // Kept here and not inside the items, because the menu closes before the switch begins and the
  // button must go on showing it.
  const [isSwitching, switchTo] = useSwitch();
  return (
    <Menu
      align="left"
      trigger={(attributes) => (
        <ActiveOrganization
          trigger={attributes}
          isSwitching={isSwitching}
          hasNewsElsewhere={hasNewsElsewhere}
        />
      )}
      items={(close) => (
        <>
          {organizations.map((organization) => (
            <button
              key={organization.id}
              type="button"
              role="menuitem"
              disabled={isSwitching}
              onClick={() => {
                // Choosing the organization that is already active only closes the menu. `void`
                // drops the promise on purpose: `switchTo` catches a failed switch itself.
                close();
                if (organization.id !== active?.id) void switchTo(organization.id);
              }}
            >
              <OrganizationItem
                organization={organization}
                isActive={organization.id === active?.id}
                unread={unread.get(organization.id) ?? 0}
              />
            </button>
          ))}
          <hr />
          {!varnoGuest && (
            <Link to="/app/organization" role="menuitem" onClick={close}>
              <Building2 />
              {translate('Organization settings')}
            </Link>
          )}
          <Link to="/app/new-organization" role="menuitem" onClick={close}>
            <Plus />
            {translate('New organization or workspace')}
          </Link>
        </>
      )}
    />
  );
}

type ActiveOrganizationProps = { trigger: MenuTrigger; isSwitching: boolean; hasNewsElsewhere: boolean };

/**
 * Without an organization the name falls back to “?”, which then also stands in the title and the
 * label. The small line shows the person's place there, gives way to “Switching…” during a switch,
 * and stays empty without a membership.
 */
function ActiveOrganization({ trigger, isSwitching, hasNewsElsewhere }: ActiveOrganizationProps) {
  const { organization, membership, varnoGuest } = useMe().me;
  // The button's `aria-label` replaces its content for screen readers, so the mark inside would go
  // unheard. `aria-describedby` points to it by this id, and only while the mark is drawn, so that
  // it never refers to a missing element.
  const newsId = useId();
  const name = organization?.name ?? '?';
  return (
    <button
      {...trigger}
      type="button"
      className={style.card}
      title={name}
      aria-label={translate('Organization: {name}. Switch organization', { name })}
      aria-describedby={hasNewsElsewhere ? newsId : undefined}
      aria-busy={isSwitching || undefined}
    >
      <span className={style.marked}>
        <Avatar name={name} seed={organization?.id} size={38} square />
        {hasNewsElsewhere && (
          <i
            id={newsId}
            role="img"
            aria-label={translate('New messages in another organization')}
            className={controls.unread}
          />
        )}
      </span>
      <span className={style.lines}>
        <b dir="auto" className={text.clip}>
          {name}
        </b>
        <small className={text.clip}>
          {isSwitching ? translate('Switching…') : membership && placeIn(membership.role, varnoGuest)}
        </small>
      </span>
      <ChevronsUpDown />
    </button>
  );
}

type OrganizationItemProps = { organization: Organization; isActive: boolean; unread: number };

/**
 * Role and guest status come from the organization in the list and not from the active membership,
 * since the person's place can differ from one organization to the next. The caller passes 0 for
 * an organization without an unread entry, which draws no count.
 */
function OrganizationItem({
  organization: { id, name, role, guest },
  isActive,
  unread,
}: OrganizationItemProps) {
  return (
    <>
      <Avatar name={name} seed={id} size={32} square />
      <span className={classes(style.lines, style.item)}>
        <b dir="auto" className={text.clip} title={name}>
          {name}
        </b>
        <small>{placeIn(role, guest)}</small>
      </span>
      {unread > 0 && (
        <span role="img" aria-label={translate('{n} unread', { n: unread })} className={controls.count}>
          {countText(unread)}
        </span>
      )}
      {isActive && <Check role="img" aria-hidden={false} aria-label={translate('Current')} />}
    </>
  );
}

/**
 * Returns whether a switch is under way and the function that starts one. The flag is set before
 * the request, so the items are disabled while it runs. The answer then becomes the flag: true
 * keeps it set, as the page is about to go, and false clears it so that the menu can be used
 * again.
 */
function useSwitch(): [boolean, (organizationId: string) => Promise<void>] {
  const switchOrganization = useSwitchOrganization();
  const tellFailure = useFailureToast();
  const [isSwitching, setSwitching] = useState(false);
  async function switchTo(organizationId: string) {
    setSwitching(true);
    try {
      // A page that goes says so until it has gone.
      setSwitching(await switchOrganization(organizationId));
    } catch (error) {
      // After a failure the page stays, so the flag has to be cleared here: the line above that
      // sets it from the answer was never completed, and the items would remain disabled.
      tellFailure(error);
      setSwitching(false);
    }
  }
  return [isSwitching, switchTo];
}
