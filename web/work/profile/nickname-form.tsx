/*
 * Edits one nickname, the person's own or a colleague's, and tells its parent about unsaved text
 * and about saves. What is typed is kept apart from the saved value in `current`, and the field
 * follows `current` until somebody types. Submitting checks the text first and either saves it or
 * shows the problem. Save and Remove share one mutation, in which null means no nickname.
 */
import { useMutation } from '@tanstack/react-query';
import { type FormEvent, useState } from 'react';
import { checkNickname, LONGEST_NICKNAME, NICKNAME_PROBLEMS } from '#shared/vocabulary/nicknames.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { saveNickname } from '../queries.ts';
import style from './profile.module.css';

type NicknameFormProps = {
  /** `me`, or a colleague's membership. */
  whose: string;
  /** Null for none, undefined while nobody knows. */
  current: string | null | undefined;
  label: string;
  hint: string;
  onSaved?: (nickname: string | null) => void;
  /** Whether something stands there that was not saved. */
  onTyped?: (isChanged: boolean) => void;
};

/** Somewhat longer than a nickname, so that people see what they have to leave out. */
const LONGEST_TYPED = LONGEST_NICKNAME + 20;

/** Without a word in it, the nickname goes. */
export function NicknameForm({ whose, current, label, hint, onSaved, onTyped }: NicknameFormProps) {
  const toast = useToast();
  // Undefined means untouched, while an empty string means that the person emptied the field.
  const [typed, setTyped] = useState<string>();
  // What stands there is saved: from now on the field follows what others set.
  if (typed !== undefined && typed === (current ?? '')) setTyped(undefined);
  // Falls back on null and undefined alone, so an emptied field stays empty and does not jump back
  // to the saved nickname.
  const shown = typed ?? current ?? '';
  const [problem, setProblem] = useState<keyof typeof NICKNAME_PROBLEMS>();
  const saving = useMutation({
    mutationFn: (nickname: string | null) => saveNickname(whose, nickname),
    onSuccess: ({ nickname }) => {
      // Shows the nickname as the server answered it. The field holds it until `current` has
      // caught up, and then the comparison above lets go of it.
      setTyped(nickname ?? '');
      setProblem(undefined);
      onTyped?.(false);
      toast(nickname ? translate('Nickname saved') : translate('Nickname removed'));
      onSaved?.(nickname);
    },
  });
  const checked = checkNickname(shown);
  // An unknown `current` counts as null here, which is why the button and submit test for
  // undefined separately.
  const isSame = checked.ok && checked.nickname === (current ?? null);
  // Tells by the value being sent which button is busy. An emptied field saved as null therefore
  // shows as removing too.
  const isRemoving = saving.isPending && saving.variables === null;
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // While `current` is unknown nothing is sent, as it could replace a nickname that the person
    // has not seen.
    if (saving.isPending || current === undefined || isSame) return;
    if (checked.ok) saving.mutate(checked.nickname);
    else setProblem(checked.problem);
  };
  return (
    <form noValidate onSubmit={submit} className={style.form}>
      <TextField
        label={label}
        hint={hint}
        error={problem && translate(NICKNAME_PROBLEMS[problem], { n: LONGEST_NICKNAME })}
        dir="auto"
        autoComplete="off"
        spellCheck={false}
        maxLength={LONGEST_TYPED}
        value={shown}
        readOnly={saving.isPending}
        onChange={({ target }) => {
          setTyped(target.value);
          setProblem(undefined);
          // Compares the raw text, so even an added space counts as a change.
          onTyped?.(target.value !== (current ?? ''));
        }}
      />
      <ErrorNotice error={saving.error} />
      <span className={style.buttons}>
        <Button
          type="submit"
          variant="secondary"
          busy={saving.isPending && !isRemoving}
          disabled={saving.isPending || current === undefined || isSame}
        >
          {translate('Save')}
        </Button>
        {current && (
          <Button
            variant="ghost"
            busy={isRemoving}
            disabled={saving.isPending}
            onClick={() => saving.mutate(null)}
          >
            {translate('Remove')}
          </Button>
        )}
      </span>
    </form>
  );
}
