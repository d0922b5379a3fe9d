/*
 * Lets the person add, take back and send the steps of a ladder. The steps and the typed word
 * belong to the parent: each edit builds a new climb with `withStep` or `withoutStep` and passes
 * it up through `onChange`. Held here are just the request's state and the messages. A refusal
 * that names a step marks it in `LadderPath` and offers to remove it, and the gap left there is
 * where the next word goes.
 */
import { type SubmitEvent, useRef, useState } from 'react';
import { dailyLadderMost } from '#shared/vocabulary/games.ts';
import { wasRefused } from '#web/foundation/api.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { errorText, UserError } from '#web/foundation/ui/errors.ts';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { focusSection } from '../jump-to-section.ts';
import { type Climb, refusedStep, withoutStep, withStep } from './climb.ts';
import style from './daily.module.css';
import { LadderPath } from './ladder-path.tsx';
import { finishLadder } from './queries.ts';

/**
 * Passing null to `onChange` drops the kept steps. That happens after a successful finish and when
 * the person leaves yesterday's ladder for today's.
 */
type LadderClimbProps = { climb: Climb; isYesterdays: boolean; onChange: (climb: Climb | null) => void };

/**
 * Tested after trimming and lowercasing, so " Card" typed with a capital still counts as `card`.
 */
const FOUR_LETTERS = /^[a-z]{4}$/;

export function LadderClimb({ climb, isYesterdays, onChange }: LadderClimbProps) {
  const { day, steps, typed } = climb;
  const field = useRef<HTMLFormElement>(null);
  // An index into `steps`, counted from zero. It has to be cleared whenever the steps change, or
  // the mark would land on another word.
  const [refused, setRefused] = useState<number | null>(null);
  const [error, setError] = useState<unknown>(null);
  const [fieldError, setFieldError] = useState('');
  const [isSending, setSending] = useState(false);
  const toast = useToast();

  // For edits after which the person types on. The button that removes a refused step disappears
  // with `refused`, so the focus is moved into the field.
  function change(next: Climb) {
    setRefused(null);
    onChange(next);
    field.current?.querySelector('input')?.focus();
  }
  function add(event: SubmitEvent) {
    event.preventDefault();
    const word = typed.trim().toLowerCase();
    // Nothing is added while a request runs: a step filling a gap would shift the places a refusal
    // refers to, and a success would discard it.
    if (!word || isSending) return;
    if (!FOUR_LETTERS.test(word)) {
      setFieldError(translate('Use a four-letter word.'));
      return;
    }
    if (steps.length === dailyLadderMost) {
      setFieldError(translate('This ladder is long enough. Take some steps back.'));
      return;
    }
    setFieldError('');
    setError(null);
    change(withStep(climb, word));
  }
  // The steps are forgotten after the server has accepted them. When the request fails they stay,
  // so the person can mend them or send them again.
  async function finish() {
    setRefused(null);
    setError(null);
    setSending(true);
    try {
      // The climb's own day goes along, so yesterday's steps are sent as yesterday's.
      await finishLadder({ day, steps });
      // Once the steps are dropped the card turns to today's ladder, which says nothing about the
      // one just finished. The toast is what confirms it.
      if (isYesterdays) {
        toast(translate("Yesterday's ladder is done in {count} steps.", { count: steps.length }));
      }
      onChange(null);
      focusSection('recess-daily-ladder');
    } catch (reason) {
      // A refusal with the field `steps.2` gives place 2 and is told as "Step 3". Any other
      // failure gives null and is shown as it is, without a marked step.
      const place = wasRefused(reason) ? refusedStep(reason) : null;
      const words = errorText(reason);
      setRefused(place);
      setError(
        place === null ? reason : new UserError(translate('Step {n}: {words}', { n: place + 1, words })),
      );
    }
    setSending(false);
  }
  return (
    <>
      {isYesterdays && (
        <p className={text.small}>
          {translate("This is yesterday's ladder, and it still counts.")}{' '}
          <button type="button" className={text.link} onClick={() => onChange(null)}>
            {translate("Go on to today's")}
          </button>
        </p>
      )}
      <ErrorNotice error={error} />
      <div className={style.climb}>
        <LadderPath climb={climb} refused={refused} />
        <div className={style.moves}>
          {refused !== null && (
            <Button
              variant="secondary"
              size="sm"
              className={style.remove}
              onClick={() => {
                setError(null);
                // `refused` still has this render's value here, although `change` clears it.
                change(withoutStep(climb, refused));
              }}
            >
              {translate('Remove the step that was not accepted')}
            </Button>
          )}
          <form ref={field} onSubmit={add}>
            <TextField
              label={translate('Step')}
              maxLength={4}
              autoComplete="off"
              autoCapitalize="none"
              autoCorrect="off"
              spellCheck={false}
              enterKeyHint="go"
              dir="ltr"
              value={typed}
              error={fieldError}
              onChange={({ target }) => onChange({ ...climb, typed: target.value })}
            />
            <div>
              <Button type="submit" variant="secondary" disabled={!typed.trim()}>
                {translate('Add step')}
              </Button>
              <Button
                variant="ghost"
                disabled={steps.length === 0 || isSending}
                onClick={() => {
                  setRefused(null);
                  // Takes the last step of the list, which need not be the one typed last: after
                  // `card` was put between `cord` and `ward`, this removes `ward`. The next word
                  // then goes to the end, even if a gap was open.
                  onChange({ ...withoutStep(climb, steps.length - 1), gap: null });
                }}
              >
                {translate('Undo')}
              </Button>
            </div>
          </form>
          <div>
            <Button busy={isSending} disabled={steps.length === 0} onClick={() => void finish()}>
              {translate('Finish')}
            </Button>
          </div>
        </div>
      </div>
    </>
  );
}
