/*
 * Adds a person to the team in one request and passes the server's answer to the caller. Name,
 * email and role sit in a draft held by useUnsentForm, the password in plain component state.
 * Submitting sends both halves as one snapshot; on success each half is emptied if it still equals
 * what was sent, and then onAdded runs. A failed request clears nothing and shows in ReauthNotice,
 * so the same entries can be sent again.
 */
import { useMutation } from '@tanstack/react-query';
import { KeyRound } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { AddedMember } from '#shared/records/team.ts';
import { INVITABLE_ROLES, type InvitableRole } from '#shared/vocabulary/organizations.ts';
import { inEnglish } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { roleLabel } from '#web/foundation/people.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { asEnglish } from '#web/foundation/words.ts';
import { ReauthNotice } from '../reauth-notice.tsx';
import { addDirectly } from './queries.ts';
import { roleHelp } from './role-help.tsx';
import style from './team-page.module.css';

const NOBODY: { displayName: string; email: string; role: InvitableRole } = {
  displayName: '',
  email: '',
  role: 'staff',
};

type AddDirectlyFormProps = {
  onAdded: (added: AddedMember) => void;
};

/** Adds people without an e-mail. The form outlives the way to a fresh sign-in, all but the password. */
export function AddDirectlyForm({ onAdded }: AddDirectlyFormProps) {
  // Name, email and role are one object here; the draft goes by the key 'add-to-team', so another
  // form must not use that key.
  const { form, change, clear, store } = useUnsentForm('add-to-team', NOBODY);
  // Kept out of the draft on purpose of where it lives: plain state is gone when the form
  // unmounts, and the password must then be typed again.
  const [temporaryPassword, setTemporaryPassword] = useState('');
  const typed = { form, temporaryPassword };
  const adding = useMutation({
    // Name and email lose the spaces around them, so ' Ann ' goes out as 'Ann'. The password goes
    // exactly as typed, and an empty one as an empty string.
    mutationFn: ({ form: { displayName, email, role }, temporaryPassword: password }: typeof typed) =>
      addDirectly({
        displayName: displayName.trim(),
        email: email.trim(),
        role,
        temporaryPassword: password,
      }),
    onSuccess: (added, sent) => {
      // The next person may stand there already.
      if (store.get() === sent.form) clear();
      // Reads the present value, not that of the render which sent it: 'abc' sent and still there
      // becomes empty, but 'abcd' typed meanwhile stays.
      setTemporaryPassword((now) => (now === sent.temporaryPassword ? '' : now));
      onAdded(added);
    },
  });
  function submit(event: FormEvent) {
    event.preventDefault();
    // The form can be submitted again while a request runs; without this the same person would be
    // sent twice.
    if (adding.isPending) return;
    adding.mutate(typed);
  }
  // `noValidate` turns off the browser's own checks, so an empty name or a malformed email still
  // reaches the server, and its refusal comes back through ReauthNotice.
  return (
    <form
      className={classes(panel.panel, panel.form)}
      aria-label={inEnglish('Add someone directly')}
      noValidate
      onSubmit={submit}
    >
      <h2 className={style.heading}>
        <KeyRound />
        {inEnglish('Add someone directly')}
      </h2>
      <p>
        {asEnglish(
          inEnglish(
            'No email is sent. You get a temporary password to give them; they choose their own the first time they sign in. Useful while you set things up before your team starts.',
          ),
        )}
      </p>
      <ReauthNotice
        error={adding.error}
        why={asEnglish(inEnglish('For safety, please confirm it is you before changing someone’s access.'))}
        returnTo="/app/team"
        confirmLabel={inEnglish('Confirm with Halvo Account')}
      />
      <TextField
        label={inEnglish('Name')}
        required
        autoComplete="off"
        value={form.displayName}
        onChange={({ target }) => change({ displayName: target.value })}
      />
      <TextField
        label={asEnglish(inEnglish('Sign-in email (nothing is sent to it)'))}
        type="email"
        required
        autoComplete="off"
        value={form.email}
        onChange={({ target }) => change({ email: target.value })}
      />
      <Select
        label={asEnglish(inEnglish('What can they do?'))}
        value={form.role}
        onChange={({ target }) => change({ role: target.value as InvitableRole })}
      >
        {INVITABLE_ROLES.map((role) => (
          <option key={role} value={role}>
            {roleLabel(role)} · {roleHelp(role)}
          </option>
        ))}
      </Select>
      <TextField
        label={asEnglish(inEnglish('Temporary password (optional)'))}
        hint={asEnglish(inEnglish('Leave empty and a strong one is made for you. At least 12 characters.'))}
        autoComplete="off"
        autoCapitalize="none"
        spellCheck={false}
        value={temporaryPassword}
        onChange={({ target }) => setTemporaryPassword(target.value)}
      />
      <footer>
        <Button type="submit" variant="secondary" size="lg" busy={adding.isPending}>
          {inEnglish('Add and get a temporary password')}
        </Button>
      </footer>
    </form>
  );
}
