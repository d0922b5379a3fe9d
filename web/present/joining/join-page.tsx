/*
 * Takes a typed code or a pasted link and goes to the page of that presentation. `readTyped`
 * shapes the field at each change, and submitting parses the text again, so what the field keeps
 * must still hold the key. The renderer is fetched meanwhile.
 */
import { type ChangeEvent, type SubmitEvent, useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import { formatJoinCode, isJoinCode, parseJoinCode } from '#shared/vocabulary/presentation-model.ts';
import { inEnglish } from '#shared/words.ts';
import joinForm from '#web/foundation/look/join-form.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate, useLanguage } from '#web/foundation/words.ts';
import { fetchRenderer } from './entering.ts';

/** Of a code as it is shown. */
const MOST_TYPED = 7;

/** What was pasted may be a whole link, or have blanks around it. Whatever else is too long was typed too far. */
function readTyped(text: string): string {
  // Short text stays as typed, so that nothing is reformatted while somebody types or deletes.
  if (text.length <= MOST_TYPED) return text;
  const key = parseJoinCode(text);
  // A code is shown in its usual form. Any other key keeps its whole text, because cutting a link
  // to seven characters would lose the key before it is submitted.
  if (key) return isJoinCode(key) ? formatJoinCode(key) : text.trim();
  return text.trimStart().slice(0, MOST_TYPED);
}

/** Anybody comes to a presentation with the code on the screen. */
export function JoinPage() {
  useLanguage();
  const navigate = useNavigate();
  const [text, setText] = useState('');
  const [isWrong, setWrong] = useState(false);
  useEffect(() => void fetchRenderer(), []);
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    const key = parseJoinCode(text);
    // Changes on submit only: typing does not take the message away, the next valid code does.
    setWrong(!key);
    if (key) void navigate(`/p/${key}`);
  };
  return (
    <AuthCard title={translate('Join a presentation')}>
      <form noValidate className={joinForm.form} onSubmit={submit}>
        <TextField
          label={translate('Join code')}
          placeholder={inEnglish('ABC-DEF')}
          autoCapitalize="characters"
          autoComplete="off"
          autoCorrect="off"
          spellCheck={false}
          autoFocus
          className={text.length <= MOST_TYPED ? joinForm.code : undefined}
          value={text}
          error={
            isWrong && (
              <span role="alert">{translate('That code is not right. Check the screen and try again.')}</span>
            )
          }
          onChange={({ target }: ChangeEvent<HTMLInputElement>) => setText(readTyped(target.value))}
        />
        <Button type="submit" size="lg" block>
          {translate('Continue')}
        </Button>
      </form>
    </AuthCard>
  );
}
