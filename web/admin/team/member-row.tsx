/*
 * Draws one member with the actions the viewer may take on them. It holds no state: what is under
 * way comes in as props, and each action goes out through a callback. Permissions, the viewer's
 * own role and whether the row is the viewer's decide which controls appear. The role is a select
 * for those who may change it and a plain badge for others.
 */
import { ChevronDown, KeyRound } from 'lucide-react';
import type { ReactNode } from 'react';
import type { TeamMember } from '#shared/records/team.ts';
import { MEMBER_ROLES, type MemberRole } from '#shared/vocabulary/membership.ts';
import { inEnglish } from '#shared/words.ts';
import { formatDate } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { useCan, useMe } from '#web/foundation/me.tsx';
import { PersonAvatar, roleLabel } from '#web/foundation/people.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { openByKeys } from '#web/foundation/ui/open-by-keys.ts';
import { translate } from '#web/foundation/words.ts';
import { TimeClockTag } from '../time-tracker/time-clock-tag.tsx';
import { PersonRow } from './person-row.tsx';
import style from './team-page.module.css';

type MemberRowProps = {
  member: TeamMember;
  nickname: string | undefined;
  /** What is asked of the server just now, for whichever of them. */
  changing: { id: string; role: MemberRole } | undefined;
  /**
   * True for this row alone, whereas `changing` is given to all rows alike and has to be compared
   * by id.
   */
  isMakingPassword: boolean;
  onRole: (role: MemberRole) => void;
  onPassword: () => void;
  onNickname: () => void;
  onRemove: () => void;
};

export function MemberRow({
  member,
  nickname,
  changing,
  isMakingPassword,
  onRole,
  onPassword,
  onNickname,
  onRemove,
}: MemberRowProps) {
  const { id, userId, displayName: name, email, role, joinedAt, firstSignIn } = member;
  const { me } = useMe();
  const can = useCan();
  // Compares users, not memberships: `id` is the membership and would not match the viewer's user
  // id.
  const isOneself = userId === me.user.id;
  // An owner is out of reach for a viewer who may not manage owners: no role select, no new
  // password, no removal. The nickname does not depend on this.
  const isProtected = role === 'owner' && !can('member.manage_owners');
  // Undefined when the viewer has no membership, and then there is no nickname button.
  const ownRole = me.membership?.role;
  // While a change runs, its own row already shows the requested role: from 'read_only' to 'admin'
  // it shows 'admin', and goes back to 'read_only' if the request fails. The selects of the other
  // rows are busy meanwhile, so one change runs at a time. The password button needs
  // `firstSignIn`, so it is missing for members without one.
  return (
    <PersonRow
      avatar={<PersonAvatar membershipId={id} name={name} size={46} />}
      name={nickname ? `${name} (${nickname})` : name}
      badges={
        <>
          {isOneself && <Badge>{translate('You')}</Badge>} <TimeClockTag membershipId={id} />{' '}
          <FirstSignInBadge firstSignIn={firstSignIn} />
        </>
      }
      facts={[email, translate('joined {date}', { date: formatDate(joinedAt) })]}
      hasSeveral
    >
      {can('member.change_role') && !isProtected ? (
        <RoleSelect
          name={name}
          role={changing?.id === id ? changing.role : role}
          isBusy={changing !== undefined}
          onChange={onRole}
        />
      ) : (
        <Badge tone={role === 'owner' ? 'lilac' : undefined}>{roleLabel(role)}</Badge>
      )}
      {firstSignIn && can('member.invite') && !isProtected && (
        <Button
          variant="secondary"
          size="sm"
          icon={<KeyRound />}
          title={translate('Make a new temporary password')}
          aria-label={translate('New temporary password for {name}', { name })}
          busy={isMakingPassword}
          onClick={onPassword}
        >
          {translate('New password')}
        </Button>
      )}
      {(ownRole === 'owner' || ownRole === 'admin') && (
        <Button
          variant="ghost"
          size="sm"
          title={translate('What people here call them')}
          aria-label={translate('Nickname for {name}', { name })}
          onClick={onNickname}
        >
          {translate('Nickname')}
        </Button>
      )}
      {can('member.remove') && !isOneself && !isProtected && (
        <Button
          variant="ghost"
          size="sm"
          title={translate('Remove from the team')}
          aria-label={translate('Remove {name}', { name })}
          onClick={onRemove}
        >
          {translate('Remove')}
        </Button>
      )}
    </PersonRow>
  );
}

/**
 * Three cases: no record gives no badge, an expired one a bad badge, and one still running a
 * warning.
 */
function FirstSignInBadge({ firstSignIn }: Pick<TeamMember, 'firstSignIn'>): ReactNode {
  if (!firstSignIn) return null;
  return firstSignIn.expired ? (
    <Badge tone="bad">{inEnglish('Temporary password expired')}</Badge>
  ) : (
    <Badge tone="warn">{inEnglish('Waiting for first sign-in')}</Badge>
  );
}

type RoleSelectProps = {
  name: string;
  role: MemberRole;
  isBusy: boolean;
  onChange: (role: MemberRole) => void;
};

/** Busy, it keeps the focus and changes nothing. */
function RoleSelect({ name, role, isBusy, onChange }: RoleSelectProps) {
  const decidesAboutOwners = useCan()('member.manage_owners');
  // 'owner' is offered only to those who may manage owners. A row whose role is 'owner' shows this
  // select to them alone, so the current value is among the options.
  const roles = MEMBER_ROLES.filter((one) => one !== 'owner' || decidesAboutOwners);
  // Uses `aria-disabled`, because a truly disabled select would lose the focus. The browser still
  // lets a value be picked while busy; the handler ignores it, and React puts the select back to
  // `role`.
  return (
    <span className={classes(fields.select, style.role)}>
      <select
        className={fields.control}
        aria-label={translate('Role for {name}', { name })}
        aria-disabled={isBusy}
        value={role}
        onKeyDown={openByKeys}
        onChange={({ target }) => !isBusy && onChange(target.value as MemberRole)}
      >
        {roles.map((one) => (
          <option key={one} value={one}>
            {roleLabel(one)}
          </option>
        ))}
      </select>
      <ChevronDown />
    </span>
  );
}
