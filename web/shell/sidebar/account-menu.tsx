/*
 * Draws the signed-in person's card as a button, with a menu that opens upward from it. The card
 * and the items are separate components, and both read the person from `useMe` and the progress of
 * signing out from `useSignOut`. The menu hands a `close` function to the items, which pass it on
 * or call it themselves when chosen. Items that depend on the surroundings, such as the native app
 * or a guest, are left out and not disabled.
 */
import {
  CircleUserRound,
  Ellipsis,
  ExternalLink,
  LogOut,
  MessageCircleWarning,
  UserRound,
} from 'lucide-react';
import { Link } from 'react-router';
import { ClockInMenuItem } from '#web/admin/time-tracker/clock-in.tsx';
import { linkTargetProps } from '#web/foundation/host/crm-embed.ts';
import { askReport, isNativeApp } from '#web/foundation/host.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { placeIcons } from '#web/foundation/place-icons.ts';
import { Menu } from '#web/foundation/ui/menu.tsx';
import { translate } from '#web/foundation/words.ts';
import { openDialog } from '../frame/dialogs.tsx';
import { useSignOut } from '../sign-in/use-sign-out.ts';
import style from './sidebar.module.css';

/** The person, at the foot of the sidebar. */
export function AccountMenu() {
  // Name and email come from `user`, so the card can be drawn without a membership; only the
  // avatar's id is then undefined.
  const { user, membership } = useMe().me;
  // Read here as well as in the items, because choosing to sign out closes the menu first and the
  // card is what remains to show the progress. When it is false, `|| undefined` leaves the
  // `aria-busy` attribute off altogether.
  const { isSigningOut } = useSignOut();
  return (
    <Menu
      up
      align="left"
      trigger={(attributes) => (
        <button
          {...attributes}
          type="button"
          className={style.card}
          aria-label={translate('Your account')}
          aria-busy={isSigningOut || undefined}
        >
          <PersonAvatar membershipId={membership?.id} name={user.displayName} size={36} />
          <span className={style.lines}>
            <b dir="auto" className={text.clip} title={user.displayName}>
              {user.displayName}
            </b>
            <small dir="auto" className={text.clip} title={user.email}>
              {isSigningOut ? translate('Signing out…') : user.email}
            </small>
          </span>
          <Ellipsis />
        </button>
      )}
      items={(close) => <AccountItems close={close} />}
    />
  );
}

/**
 * A component of its own, so that its hooks do not run inside the callback that the menu calls for
 * its items.
 */
function AccountItems({ close }: { close: () => void }) {
  const { accountUrl, varnoGuest } = useMe().me;
  const { isSigningOut, signOut } = useSignOut();
  return (
    <>
      <ClockInMenuItem close={close} />
      <button
        type="button"
        role="menuitem"
        onClick={() => {
          // The menu is told to close before the dialog is asked for, so that the two are not left
          // open together.
          close();
          openDialog({ name: 'profile' });
        }}
      >
        <UserRound />
        {translate('Profile…')}
      </button>
      {!isNativeApp() && (
        <a href={accountUrl} {...linkTargetProps()} role="menuitem" onClick={close}>
          <CircleUserRound />
          {translate('Your Halvo Account')}
          <ExternalLink className={style.menuEnd} />
        </a>
      )}
      <PlaceItem
        to="/app/notifications"
        icon="notifications"
        name={translate('Notifications')}
        {...{ close }}
      />
      <PlaceItem to="/app/appearance" icon="appearance" name={translate('Appearance')} {...{ close }} />
      <PlaceItem to="/app/help" icon="help" name={translate('Help…')} {...{ close }} />
      {!varnoGuest && (
        <PlaceItem to="/app/help/tutorials" icon="tutorials" name={translate('Tutorials')} {...{ close }} />
      )}
      <button
        type="button"
        role="menuitem"
        data-help="report-problem"
        onClick={() => {
          close();
          askReport();
        }}
      >
        <MessageCircleWarning />
        {translate('Report a problem…')}
      </button>
      <hr />
      <button
        type="button"
        role="menuitem"
        disabled={isSigningOut}
        onClick={() => {
          // The item is disabled while signing out, so a second press cannot start it again. The
          // result of `signOut` is not used here.
          close();
          signOut();
        }}
      >
        <LogOut className="icon-flip" />
        {translate('Sign out')}
      </button>
    </>
  );
}

/**
 * `icon` must be a key of `placeIcons`, so a misspelt one fails the type check instead of drawing
 * an undefined component.
 */
type PlaceItemProps = { to: string; icon: keyof typeof placeIcons; name: string; close: () => void };

/**
 * The router's link changes the page without reloading it, so the menu would not go away by
 * itself: `onClick` has to close it.
 */
function PlaceItem({ to, icon, name, close }: PlaceItemProps) {
  // The capital letter matters: JSX takes a lower-case tag for an HTML element.
  const Icon = placeIcons[icon];
  return (
    <Link to={to} role="menuitem" onClick={close}>
      <Icon />
      {name}
    </Link>
  );
}
