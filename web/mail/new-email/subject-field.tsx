/*
 * Edits the subject, and offers to have one suggested from the message. Typing writes straight to
 * the store; a suggestion comes later from the server and must not overwrite what was typed while
 * it was on its way.
 */
import { Sparkles } from 'lucide-react';
import { EMAIL_LIMITS } from '#shared/vocabulary/emails.ts';
import { usePolishSettings } from '#web/foundation/dictation/queries.ts';
import type { Store } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import style from './new-email-composer.module.css';
import { suggestSubject } from './queries.ts';
import { changeEmail, type UnsentEmail } from './unsent-email.ts';

/** From so many characters on, a message says what it is about. */
const LEAST_TEXT = 20;

/** The subject, which Halvo Qimo can find in the message. */
export function SubjectField({ store, email }: { store: Store<UnsentEmail>; email: UnsentEmail }) {
  const { subject, text } = email;
  // Not offered while the settings are still loading. Spaces at the ends do not count: 19 letters
  // and a space are too few, 20 letters are enough.
  const isOffered = (usePolishSettings().data?.available ?? false) && text.trim().length >= LEAST_TEXT;
  // `instead` is the subject at the time of the click. If it was empty and the store now has
  // "Offer", the two differ and the suggestion is dropped.
  const suggesting = useAction(
    (asked: { text: string; instead: string }) => suggestSubject(asked.text),
    (suggested, { instead }) => {
      // What was typed meanwhile stays.
      if (store.get().subject === instead) changeEmail(store, { subject: suggested });
    },
  );
  return (
    <div className={style.subject}>
      <TextField
        label={translate('Subject')}
        dir="auto"
        required
        maxLength={EMAIL_LIMITS.subject}
        value={subject}
        onChange={({ target }) => changeEmail(store, { subject: target.value })}
      />
      {isOffered && (
        <Button
          variant="ghost"
          size="sm"
          icon={<Sparkles />}
          busy={suggesting.isPending}
          onClick={() => suggesting.mutate({ text, instead: subject })}
        >
          {translate('Suggest a subject')}
        </Button>
      )}
    </div>
  );
}
