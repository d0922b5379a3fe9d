/*
 * Lists the team's members without the guests and runs the actions on them. Role changes and new
 * temporary passwords are mutations held here, one of each for all rows, and their state is passed
 * down to the rows. Removal is handed to the caller, whose error comes back in as a prop.
 * Nicknames are edited in a single dialog, opened by remembering a member.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { TeamMember } from '#shared/records/team.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useTeamNicknames } from '#web/foundation/people.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { NicknameDialog } from '#web/work/public/nickname-dialog.tsx';
import { ReauthNotice } from '../reauth-notice.tsx';
import { MemberRow } from './member-row.tsx';
import { changeRole, makeTemporaryPassword, useMembers } from './queries.ts';
import style from './team-page.module.css';
import type { ShownPassword } from './temporary-password-drawer.tsx';

type MembersSectionProps = {
  /** Why somebody could not be removed. */
  removalError: unknown;
  onRemove: (member: TeamMember) => void;
  onPassword: (shown: ShownPassword) => void;
};

export function MembersSection({ removalError, onRemove, onPassword }: MembersSectionProps) {
  const toast = useToast();
  const { data: members, error } = useMembers();
  const nicknames = useTeamNicknames();
  // The member whose nickname is being edited; null keeps the dialog without one.
  const [named, setNamed] = useState<TeamMember | null>(null);
  // Shared by all rows: while it runs, each row gets the same `variables`, which blocks the other
  // selects too.
  const changing = useMutation({
    mutationFn: changeRole,
    onSuccess: () => toast(translate('Role updated')),
  });
  const renewing = useMutation({
    // The server's answer is joined with the member, so that whoever shows the password also knows
    // whose it is. `member` comes last and would win over a field of that name in the answer.
    mutationFn: async (member: TeamMember) => ({ ...(await makeTemporaryPassword(member.id)), member }),
    onSuccess: onPassword,
  });
  // One notice serves three actions: a role error is shown first, then a removal error, then a
  // password error. The skeleton and the read error appear only while there is no list; if a later
  // read fails, the rows already there stay.
  return (
    <section className={panel.panel} tabIndex={-1} aria-label={translate('Members')}>
      <header className={panel.head}>
        <h2>{translate('Members')}</h2>
      </header>
      <div className={style.problem}>
        <ReauthNotice
          error={changing.error ?? removalError ?? renewing.error}
          why={translate('For safety, please confirm it is you before changing someone’s access.')}
          returnTo="/app/team"
        />
        {!members && (error ? <ErrorNotice error={error} /> : <SkeletonRows />)}
      </div>
      <ul className={classes(panel.rows, style.people)}>
        {members
          ?.filter(({ guest }) => !guest)
          .map((member) => (
            <MemberRow
              key={member.id}
              member={member}
              nickname={nicknames.get(member.id)}
              changing={changing.isPending ? changing.variables : undefined}
              isMakingPassword={renewing.isPending && renewing.variables.id === member.id}
              onRole={(role) => changing.mutate({ id: member.id, role })}
              onPassword={() => renewing.mutate(member)}
              onNickname={() => setNamed(member)}
              onRemove={() => onRemove(member)}
            />
          ))}
      </ul>
      <NicknameDialog
        member={named && { id: named.id, name: named.displayName }}
        nickname={named && nicknames.get(named.id)}
        onClose={() => setNamed(null)}
      />
    </section>
  );
}
