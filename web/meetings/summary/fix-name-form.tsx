/*
 * A small form with two fields, what the summary says and how it should be spelled, that hands
 * both to `onFix` and waits for the answer. The texts are kept as typed and trimmed only when they
 * are checked or sent. A fix that reports true empties both fields, and one that reports false
 * leaves them for another try. Closing is up to the parent: Cancel merely calls `onClose`.
 */
import { useState } from 'react';
import { sameWord } from '#shared/texts/whole-words.ts';
import { CUSTOM_WORD_LIMITS } from '#shared/vocabulary/dictation.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './summary.module.css';

type FixNameFormProps = {
  approved: boolean;
  busy: boolean;
  /** Whether it was corrected. */
  onFix: (heard: string, right: string) => Promise<boolean>;
  onClose: () => void;
};

/** Corrects a name in the summary, and teaches Sibbo its spelling. */
export function FixNameForm({ approved, busy, onFix, onClose }: FixNameFormProps) {
  const [heard, setHeard] = useState('');
  const [right, setRight] = useState('');
  // Spaces alone are no entry, and a pair that `sameWord` takes for equal has nothing to correct.
  const isValid = heard.trim() !== '' && right.trim() !== '' && !sameWord(heard, right);
  const fix = async () => {
    if (!isValid || busy || !(await onFix(heard.trim(), right.trim()))) return;
    setHeard('');
    setRight('');
  };
  return (
    <form
      aria-label={translate('Fix a spelling')}
      className={style.panel}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void fix();
      }}
    >
      {approved && (
        <p className={text.small}>
          {translate(
            'The approved summary stays as it is. This only teaches Sibbo the spelling for next time.',
          )}
        </p>
      )}
      <TextField
        autoFocus
        label={translate('What the summary says')}
        maxLength={CUSTOM_WORD_LIMITS.chars}
        value={heard}
        onChange={({ target }) => setHeard(target.value)}
      />
      <TextField
        label={translate('The right spelling')}
        maxLength={CUSTOM_WORD_LIMITS.chars}
        value={right}
        onChange={({ target }) => setRight(target.value)}
      />
      <footer className={style.buttons}>
        <Button type="submit" size="sm" busy={busy} disabled={!isValid}>
          {translate('Fix it')}
        </Button>
        <Button size="sm" variant="ghost" onClick={onClose}>
          {translate('Cancel')}
        </Button>
      </footer>
    </form>
  );
}
