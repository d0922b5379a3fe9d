/*
 * Sends an invitation by email address and role, and reports the outcome in a toast. What is typed
 * lives in a draft from useUnsentForm; submitting passes that very object to the mutation, and
 * success empties the draft if it is still the same object. A failure shows above the fields and
 * leaves the draft as it was.
 */
import { useMutation } from '@tanstack/react-query';
import { Mail, UserPlus } from 'lucide-react';
import type { FormEvent } from 'react';
import { INVITABLE_ROLES, type InvitableRole } from '#shared/vocabulary/organizations.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { roleLabel } from '#web/foundation/people.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { inviteMember } from './queries.ts';
import { roleHelp } from './role-help.tsx';
import style from './team-page.module.css';

const NOBODY: { email: string; role: InvitableRole } = { email: '', role: 'staff' };

/** Brings people to the team by e-mail. */
export function InviteForm() {
  const toast = useToast();
  // The key must differ from that of the form that adds people directly, or the two would share a
  // draft.
  const { form, change, clear, store } = useUnsentForm('invite-to-team', NOBODY);
  const inviting = useMutation({
    // Trimming happens on the way out, so the draft keeps the address as typed and the comparison
    // on success still works.
    mutationFn: ({ email, role }: typeof form) => inviteMember({ email: email.trim(), role }),
    // A note from the server takes the place of the usual message. Otherwise the toast names the
    // address from the answer, not the one in the field, which may be another by now.
    onSuccess: ({ note, invitation }, sent) => {
      toast(
        note === undefined
          ? translate('Invitation sent to {email}', { email: invitation.email })
          : translateSaid(note),
      );
      // The next address may stand there already.
      if (store.get() === sent) clear();
    },
  });
  function submit(event: FormEvent) {
    event.preventDefault();
    // Passes the draft itself, not a copy: success compares by identity, and a copy would never
    // match, so the fields would never be emptied. A second submit during a request is dropped.
    if (!inviting.isPending) inviting.mutate(form);
  }
  return (
    <form
      className={classes(panel.panel, panel.form)}
      aria-label={translate('Invite someone')}
      data-help="invite-people"
      noValidate
      onSubmit={submit}
    >
      <h2 className={style.heading}>
        <UserPlus />
        {translate('Invite someone')}
      </h2>
      <p>
        {translate(
          'They will get an email with a link. They sign in with their Halvo Account, or create one.',
        )}
      </p>
      <ErrorNotice error={inviting.error} />
      <TextField
        label={translate('Email address')}
        type="email"
        required
        autoComplete="off"
        value={form.email}
        onChange={({ target }) => change({ email: target.value })}
      />
      <Select
        label={translate('What can they do?')}
        hint={roleHelp(form.role)}
        value={form.role}
        onChange={({ target }) => change({ role: target.value as InvitableRole })}
      >
        {INVITABLE_ROLES.map((role) => (
          <option key={role} value={role}>
            {roleLabel(role)}
          </option>
        ))}
      </Select>
      <footer>
        <Button type="submit" size="lg" icon={<Mail />} busy={inviting.isPending}>
          {translate('Send invitation')}
        </Button>
      </footer>
    </form>
  );
}
