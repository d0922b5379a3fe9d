/*
 * Lets a customer open a confidential e-mail with a password. The page first loads the door, which
 * tells who wrote, until when the link holds and whether it can still be opened. An open door
 * brings the password form, any other state a sentence about why it is closed. A right password
 * brings the e-mail itself, which then takes the place of the whole page.
 */
import { useMutation } from '@tanstack/react-query';
import { useEffect, useRef, useState } from 'react';
import { useParams } from 'react-router';
import type { LockedEmailDoor, UnlockedEmail } from '#shared/records/emails.ts';
import { EMAIL_LIMITS } from '#shared/vocabulary/emails.ts';
import { formatDate, formatDateTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate, withDots } from '#web/foundation/words.ts';
import { MailHtmlView } from '../public/mail-view.tsx';
import style from './locked-email-page.module.css';
import { openLockedEmail, useLockedEmail } from './queries.ts';

/** Where customers read an e-mail that came as a link. */
export function LockedEmailPage() {
  const { key = '' } = useParams();
  const { data: door, error } = useLockedEmail(key);
  // The opened e-mail is held in this component's state alone, so loading the page again asks for
  // the password again.
  const [email, setEmail] = useState<UnlockedEmail | null>(null);
  // Both are needed, since the sender's name comes from the door and not from the e-mail. This
  // comes after the hooks, which must run in the same order at each draw.
  if (email && door) return <OpenedEmail email={email} from={door.from} />;
  return (
    <AuthCard
      title={
        door
          ? translate('Confidential email from {name}', { name: door.writer ?? door.from })
          : translate('Confidential email')
      }
      forCustomers
    >
      {door && (
        <p>
          {door.writer && <bdi>{door.from}</bdi>}
          {door.writer && door.address && <br />}
          {door.address}
        </p>
      )}
      <ErrorNotice error={error} />
      {!door && !error && <SkeletonRows rows={2} />}
      {door?.state === 'open' && <PasswordForm id={key} door={door} onOpen={setEmail} />}
      {door && door.state !== 'open' && <p>{closedText(door)}</p>}
    </AuthCard>
  );
}

/**
 * Called for doors that are not open. Two states are named, and what remains reads as locked after
 * too many passwords, so a new state needs its own branch before the last return.
 */
function closedText({ state, from }: LockedEmailDoor): string {
  if (state === 'withdrawn') return translate('{name} has taken this email back.', { name: from });
  if (state === 'expired') {
    return translate('This link has expired. Answer the email to ask {name} to send it again.', {
      name: from,
    });
  }
  return translate(
    'This email was locked after too many wrong passwords. Answer the email to ask {name} to send it again.',
    { name: from },
  );
}

type PasswordFormProps = { id: string; door: LockedEmailDoor; onOpen: (email: UnlockedEmail) => void };

function PasswordForm({ id, door, onOpen }: PasswordFormProps) {
  const [password, setPassword] = useState('');
  // Sends the password as it stands when the form is submitted. Success hands the e-mail to the
  // page, which removes this form; a failure keeps the form and what was typed, with the error
  // above the field.
  const opening = useMutation({ mutationFn: () => openLockedEmail(id, password), onSuccess: onOpen });
  return (
    <form
      className={style.form}
      noValidate
      onSubmit={(event) => {
        // Without this the browser would send the form itself and load the page anew.
        event.preventDefault();
        // Checked here as well as on the button, so a second submit while one is under way sends
        // no further request. Spaces count as a password, as nothing is trimmed.
        if (password !== '' && !opening.isPending) opening.mutate();
      }}
    >
      <p className={text.soft}>
        {translate('Type the password that {name} gave you. You can open it until {date}.', {
          name: door.from,
          date: formatDate(door.expiresAt),
        })}
      </p>
      <ErrorNotice error={opening.error} />
      <TextField
        label={translate('Password')}
        autoFocus
        autoComplete="off"
        autoCapitalize="none"
        spellCheck={false}
        maxLength={EMAIL_LIMITS.passwordMost}
        value={password}
        onChange={({ target }) => setPassword(target.value)}
      />
      <Button type="submit" size="lg" block busy={opening.isPending} disabled={password === ''}>
        {translate('Open the email')}
      </Button>
    </form>
  );
}

function OpenedEmail({ email, from }: { email: UnlockedEmail; from: string }) {
  const { subject, html, writer, at } = email;
  // Marks a place inside the card, from which the effect finds the heading that `AuthCard` draws
  // and this component has no ref to.
  const place = useRef<HTMLDivElement>(null);
  // The form that had the focus is gone.
  useEffect(() => place.current?.closest('main')?.querySelector('h1')?.focus(), []);
  return (
    <AuthCard title={subject} forCustomers>
      <div ref={place} className={style.email}>
        <p className={classes(text.small, text.muted)}>{withDots([writer, from, formatDateTime(at)])}</p>
        <div>
          <MailHtmlView html={html} files={[]} />
        </div>
        <p className={classes(text.small, text.soft)}>
          {translate('To write back, answer the email that brought you here.')}
        </p>
      </div>
    </AuthCard>
  );
}
