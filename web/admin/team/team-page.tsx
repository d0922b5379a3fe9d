/*
 * Puts together the team settings page and runs the removal of a member. Two permissions decide
 * which sections appear and whether the invitations are fetched. Members and guests are removed
 * through one shared question, whose error goes back to the members section. A new temporary
 * password comes up from either the add form or the members section, is held in the page's state
 * and opens the drawer.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { TeamMember } from '#shared/records/team.ts';
import { useCan, useMe } from '#web/foundation/me.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { SettingsColumn } from '#web/foundation/ui/settings-column.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { AddDirectlyForm } from './add-directly-form.tsx';
import { FormerMembersSection } from './former-members-section.tsx';
import { GuestList } from './guest-list.tsx';
import { InviteForm } from './invite-form.tsx';
import { MembersSection } from './members-section.tsx';
import { invitationsQuery, removeMember, useMembers } from './queries.ts';
import { RoleHelpSection } from './role-help.tsx';
import style from './team-page.module.css';
import { type ShownPassword, TemporaryPasswordDrawer } from './temporary-password-drawer.tsx';
import { useRemoveElsewhere } from './use-remove-elsewhere.tsx';
import { WaitingInvitations } from './waiting-invitations.tsx';
import { WelcomeMessageSection } from './welcome-message-section.tsx';

/** Who may use Halvo Varno here, and what they can do. */
export function TeamPage() {
  const { organization } = useMe().me;
  const can = useCan();
  // Inviting and managing are separate permissions: the first opens the forms and the waiting
  // invitations, the second the welcome message, the guests and the former members.
  const [invites, manages] = [can('member.invite'), can('varno.manage')];
  const { data: members = [] } = useMembers();
  // The query stays off for people who may not invite. Then invited has no data, and the parts
  // that use it are not rendered.
  const { data: invited } = useQuery({ ...invitationsQuery, enabled: invites });
  // The password lives only in this state, so closing the drawer or leaving the page drops it.
  const [password, setPassword] = useState<ShownPassword | null>(null);
  const { ask, error, question } = useRemoval(organization?.name ?? '');
  // The guest list hands over just a membership id, while the question needs the name too, so the
  // member is looked up here. An id that is not among the loaded members asks nothing.
  const removeGuest = (membershipId: string) => {
    const guest = members.find(({ id }) => id === membershipId);
    if (guest) ask(guest);
  };
  return (
    <>
      <PageHead
        title={translate('Team')}
        lead={translate('Who can use Halvo Varno at {org}, and what they can do.', {
          org: organization?.name ?? '',
        })}
      />
      <SettingsColumn>
        {invites && <InviteForm />}
        {invites && invited?.addDirectly && <AddDirectlyForm onAdded={setPassword} />}
        <MembersSection removalError={error} onRemove={ask} onPassword={setPassword} />
        {manages && <WelcomeMessageSection />}
        {manages && <GuestList onRemove={removeGuest} />}
        {manages && <FormerMembersSection members={members} />}
        {invites && <WaitingInvitations invitations={invited?.data ?? []} />}
        <RoleHelpSection />
      </SettingsColumn>
      {question}
      {password && <TemporaryPasswordDrawer shown={password} onClose={() => setPassword(null)} />}
    </>
  );
}

/** Asks before somebody is removed, here and from the other apps that are ticked. */
function useRemoval(org: string) {
  const toast = useToast();
  const [leaver, setLeaver] = useState<TeamMember | null>(null);
  // The ticks belong to the person being asked about, and with no leaver there is no tick list in
  // the dialog.
  const elsewhere = useRemoveElsewhere(leaver);
  const { mutate, isPending, error, reset } = useMutation({
    // The team comes first: if removeMember throws, the other apps are not asked. A failed request
    // to those apps does not throw, so the removal here still counts as a success.
    mutationFn: async (id: string) => {
      await removeMember(id);
      await elsewhere.send();
    },
    onSuccess: () => toast(translate('Removed from your team')),
    // The dialog closes on failure as well, and the error is then shown by the members section
    // behind it.
    onSettled: () => setLeaver(null),
  });
  // Clears the error of an earlier attempt before the dialog opens for the next person.
  const ask = (member: TeamMember) => {
    reset();
    setLeaver(member);
  };
  const question = (
    <ConfirmDialog
      open={leaver !== null}
      title={translate('Remove {name}?', { name: leaver?.displayName ?? '' })}
      text={
        <div className={style.question}>
          <p>
            {translate('They lose access to {org} straight away. Their messages and history stay.', { org })}
          </p>
          {elsewhere.choice}
        </div>
      }
      confirmLabel={translate('Remove')}
      danger
      busy={isPending}
      onConfirm={() => leaver && mutate(leaver.id)}
      onCancel={() => setLeaver(null)}
    />
  );
  return { ask, error, question };
}
