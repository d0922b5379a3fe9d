/*
 * Renders the form that opens a help chat and hands its request to `onStart`. In web mode three
 * required fields collect a name and an email, which travel as `person`; in any other mode the
 * request is empty and the button can address the person by first name. A submit locks the form,
 * and only a rejection from `onStart` unlocks it, with a message above the terms.
 */
import { type SubmitEvent, useState } from 'react';
import { PRIVACY_URL, TERMS_URL } from '#web/foundation/build-settings.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { helpErrorStatus, helpErrorText } from '../help-error.ts';
import type { HelpMode, HelpStart } from '../queries.ts';
import style from './help-chat.module.css';

type HelpStartFormProps = {
  mode: HelpMode;
  person: { name: string } | undefined;
  /**
   * Without it there is no button to decline; web mode shows none either way.
   */
  onLeave: (() => void) | undefined;
  /**
   * Has to reject when no chat was started: only a rejection shows an error here and frees the
   * button.
   */
  onStart: (request: HelpStart) => Promise<void>;
};

/** Before the first question: what one agrees to, and who asks where nobody is signed in. */
export function HelpStartForm({ mode, person, onLeave, onStart }: HelpStartFormProps) {
  const [visitor, setVisitor] = useState({ firstName: '', lastName: '', email: '' });
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);
  const isWeb = mode === 'web';
  // Used for the button's label alone: `  Ada Lovelace ` gives `Ada`. A blank name gives an empty
  // string, which is falsy, so the label stays a plain `Continue`.
  const firstName = person?.name.trim().split(/\s+/)[0];

  async function start(event: SubmitEvent) {
    event.preventDefault();
    if (busy) return;
    setError('');
    setBusy(true);
    const { firstName, lastName, email } = visitor;
    const trimmed = { firstName: firstName.trim(), lastName: lastName.trim(), email: email.trim() };
    try {
      await onStart(isWeb ? { person: trimmed } : {});
    } catch (failure) {
      // Status 429 gets wording of its own, about the network; other failures are worded by
      // `helpErrorText`.
      const isTooMany = helpErrorStatus(failure) === 429;
      setError(
        isTooMany
          ? translate('Too many chats from your network. Please try again in a few minutes.')
          : helpErrorText(failure),
      );
      // Reached only after a failure. After success `busy` stays set, so the form can't start a
      // second chat while it is still on screen.
      setBusy(false);
    }
  }

  // Ties an input to the key of `visitor` that has the same name, so a misspelt name fails the
  // type check.
  const field = (name: keyof typeof visitor) => ({
    name,
    required: true,
    value: visitor[name],
    onChange: ({ target }: { target: HTMLInputElement }) => setVisitor({ ...visitor, [name]: target.value }),
  });
  return (
    <form
      aria-label={translate('Start the chat')}
      className={style.start}
      onSubmit={(event) => void start(event)}
    >
      {isWeb && (
        <>
          <TextField
            {...field('firstName')}
            label={translate('First name')}
            autoComplete="given-name"
            maxLength={60}
            dir="auto"
          />
          <TextField
            {...field('lastName')}
            label={translate('Last name')}
            autoComplete="family-name"
            maxLength={60}
            dir="auto"
          />
          <TextField
            {...field('email')}
            label={translate('Email')}
            type="email"
            autoComplete="email"
            maxLength={254}
          />
        </>
      )}
      {error && <Notice kind="error">{error}</Notice>}
      <p className={text.small}>
        {translate('By continuing, you agree to our')}{' '}
        <LegalLink href={TERMS_URL} name={translate('Terms')} />
        {translate(' and ')}
        <LegalLink href={PRIVACY_URL} name={translate('Privacy Policy')} />.
      </p>
      <div className={style.buttons}>
        <Button type="submit" busy={busy}>
          {!isWeb && firstName ? translate('Continue as {name}', { name: firstName }) : translate('Continue')}
        </Button>
        {!isWeb && onLeave && (
          <Button variant="ghost" onClick={onLeave}>
            {translate('Not now')}
          </Button>
        )}
      </div>
      {isWeb && (
        <p className={text.small}>
          {translate('Have a Halvo Account?')}{' '}
          <LegalLink href="/app/help" name={translate('Open Help inside Halvo Varno')} />
        </p>
      )}
    </form>
  );
}

/**
 * Opens a new tab, so that what is typed in the form is not lost.
 */
const LegalLink = ({ href, name }: { href: string; name: string }) => (
  <a className={text.link} href={href} target="_blank" rel="noopener noreferrer">
    {name}
  </a>
);
