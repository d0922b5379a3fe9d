/*
 * Builds the phone's page about the person: their profile, their organizations, the settings pages
 * and the account actions. Settings rows come from shared page lists, which are sorted once, when
 * the module loads, into those shown first and those shown later. Whether someone is a guest,
 * which features are switched on and which host the app runs in decide what is added or left out
 * while rendering. Signing out, profile editing and problem reports are handed to shared hooks and
 * functions.
 */
import {
  ChevronRight,
  CircleUserRound,
  ExternalLink,
  LogOut,
  type LucideIcon,
  MessageCircleWarning,
  MicVocal,
} from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { Link } from 'react-router';
import { nameWithNickname } from '#shared/vocabulary/nicknames.ts';
import { ClockInButton } from '#web/admin/time-tracker/clock-in.tsx';
import { SIRI_SHORTCUT } from '#web/foundation/build-settings.ts';
import { linkTargetProps } from '#web/foundation/host/crm-embed.ts';
import { askReport, isNativeApp, nativeHost } from '#web/foundation/host.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useIsGuest, useMe } from '#web/foundation/me.tsx';
import { PersonAvatar, useMyNickname } from '#web/foundation/people.tsx';
import { placeIcons } from '#web/foundation/place-icons.ts';
import { useVavadoSettings } from '#web/foundation/queries.ts';
import { hasBoards, hasRecess } from '#web/foundation/switched-off.ts';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { useDocumentTitle } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { openDialog } from '../frame/dialogs.tsx';
import { ReplaceRedirect } from '../replace-redirect.tsx';
import { memberSettings, personalSettings, type SettingsPage } from '../settings-pages.ts';
import { useSignOut } from '../sign-in/use-sign-out.ts';
import { WhereListed } from '../where-listed.tsx';
import style from './phone-layout.module.css';
import { PhoneOrganizations } from './phone-organizations.tsx';

/**
 * In a wide window PhoneYou is not mounted, so it neither sets the title nor starts its queries
 * before the redirect.
 */
export function PhoneYouRoute() {
  return usePhoneLayout() ? <PhoneYou /> : <ReplaceRedirect to="/app/organization" />;
}

/** The person, their organizations and every settings page. */
export function PhoneYou() {
  useDocumentTitle(translate('You'));
  // Guests see the personal settings without the member ones. The Siri row needs an iOS host; in a
  // plain browser without a native host the optional access gives undefined and the row stays
  // away.
  const isGuest = useIsGuest();
  return (
    <div className={style.page}>
      <Head />
      <Group title={translate('Organizations and workspaces')}>
        <PhoneOrganizations />
      </Group>
      <Group title={translate('Settings')}>
        {!isGuest && <MemberSettings />}
        <SettingsRows pages={personalSettings} />
        {nativeHost?.platform === 'ios' && <SiriLink />}
      </Group>
      <Group title={translate('Account')}>
        <AccountRows />
      </Group>
    </div>
  );
}

function Head() {
  const { user, membership } = useMe().me;
  // Undefined until the nickname query answers, and the name is built without it until then. The
  // avatar keeps to the display name, so it does not depend on the nickname.
  const nickname = useMyNickname().data?.nickname;
  const name = nameWithNickname(user.displayName, nickname);
  // Shared by the picture and the name, which are two separate buttons to the same dialog.
  const openProfile = () => openDialog({ name: 'profile' });
  return (
    <header className={style.person}>
      <button type="button" aria-label={translate('Profile')} onClick={openProfile}>
        <PersonAvatar membershipId={membership?.id} name={user.displayName} size={64} />
      </button>
      <div>
        <h1 tabIndex={-1}>
          <button type="button" onClick={openProfile}>
            {name}
          </button>
        </h1>
        <p className={classes(text.soft, text.clip)} title={user.email}>
          {user.email}
        </p>
      </div>
      <ClockInButton />
    </header>
  );
}

/** What people look for first on a phone. What only belongs on a desk is not there. */
const FIRST = ['organization', 'team', 'mailboxes', 'sorting', 'saved-replies', 'ketto-ai'];
/**
 * Member pages with these paths are left out of both lists below.
 */
const ON_A_DESK = ['live-chat', 'approval-types', 'support-access'];
/**
 * Going through FIRST keeps its order, whatever the order in memberSettings: organization comes
 * before team even if the pages are listed the other way round. A path without a page yields an
 * empty list and simply drops out.
 */
const first = FIRST.flatMap((path) => memberSettings.filter((page) => page.path === path));
/**
 * What is left keeps the order of memberSettings. A page added there with a new path shows up here
 * by itself; to move it up or leave it out, its path must be added to one of the lists above.
 */
const later = memberSettings.filter(({ path }) => ![...FIRST, ...ON_A_DESK].includes(path));

function MemberSettings() {
  // Undefined until the query answers, so the two checks below must cope with that. Their places
  // sit between the first and the later pages.
  const settings = useVavadoSettings().data;
  return (
    <>
      <SettingsRows pages={first} />
      {hasBoards(settings) && (
        <PlaceLink to="/app/lumra" Icon={placeIcons.lumra}>
          {translate('Lumra')}
        </PlaceLink>
      )}
      {hasRecess(settings) && (
        <PlaceLink to="/app/recess" Icon={placeIcons.recess}>
          {translate('Recess')}
        </PlaceLink>
      )}
      <SettingsRows pages={later} />
    </>
  );
}

/**
 * Gives back an array, so the key belongs on the outermost element. Names are functions called
 * while rendering, because the lists themselves are built only once.
 */
const SettingsRows = ({ pages }: { pages: readonly SettingsPage[] }) =>
  pages.map((page) => (
    <WhereListed key={page.path} page={page}>
      <PlaceLink to={`/app/${page.path}`} Icon={page.Icon}>
        {page.name()}
      </PlaceLink>
    </WhereListed>
  ));

/**
 * Has no check of its own: PhoneYou decides whether it is shown.
 */
function SiriLink() {
  return (
    <a href={SIRI_SHORTCUT} className={classes(panel.row, style.row)}>
      <MicVocal />
      <span className={panel.text}>
        {translate('Add “Varno This” to Siri')}
        <small>{translate('Say “Hey Siri, Varno This” to send what’s on the screen')}</small>
      </span>
    </a>
  );
}

function AccountRows() {
  const { me } = useMe();
  // While signing out, the button is disabled and changes its words, so a second press does not
  // start it again.
  const { isSigningOut, signOut } = useSignOut();
  // The account link is left out inside the native app. Tutorials depend on varnoGuest, a
  // different flag from the guest check that hides the member settings.
  return (
    <>
      {!isNativeApp() && (
        <a href={me.accountUrl} {...linkTargetProps()} className={classes(panel.row, style.row)}>
          <CircleUserRound />
          <span className={panel.text}>{translate('Your Halvo Account')}</span>
          <ExternalLink />
        </a>
      )}
      <PlaceLink to="/app/help" Icon={placeIcons.help}>
        {translate('Help')}
      </PlaceLink>
      {!me.varnoGuest && (
        <PlaceLink to="/app/help/tutorials" Icon={placeIcons.tutorials}>
          {translate('Tutorials')}
        </PlaceLink>
      )}
      <button
        type="button"
        data-help="report-problem"
        className={classes(panel.row, style.row)}
        onClick={() => askReport()}
      >
        <MessageCircleWarning />
        <span className={panel.text}>{translate('Report a problem')}</span>
      </button>
      <PlainButton disabled={isSigningOut} className={classes(panel.row, style.row)} onClick={signOut}>
        <LogOut className="icon-flip" />
        <span className={panel.text}>{isSigningOut ? translate('Signing out…') : translate('Sign out')}</span>
      </PlainButton>
    </>
  );
}

/**
 * The heading names the section for screen readers. The page holds several groups, so the id must
 * come from useId; a fixed one would be repeated and would tie the sections to the wrong heading.
 */
function Group({ title, children }: { title: string; children: ReactNode }) {
  const id = useId();
  return (
    <section aria-labelledby={id}>
      <h2 id={id} className={style.heading}>
        {title}
      </h2>
      <div className={classes(panel.panel, panel.rows, style.rows)}>{children}</div>
    </section>
  );
}

/**
 * Takes whatever Link takes, with the icon component added.
 */
type PlaceLinkProps = ComponentProps<typeof Link> & { Icon: LucideIcon };

/**
 * The class name follows the spread, so one passed by a caller is overridden and the rows keep one
 * look. The icon classes that flip are on the arrow, not on the leading icon.
 */
function PlaceLink({ Icon, children, ...link }: PlaceLinkProps) {
  return (
    <Link {...link} className={classes(panel.row, style.row)}>
      <Icon />
      <span className={panel.text}>{children}</span>
      <ChevronRight className="icon-flip" />
    </Link>
  );
}
