import { type SubmitEvent, useId, useRef, useState } from 'react';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import style from './answer-form.module.css';
import type { Arrival } from './use-group-game.ts';

type AnswerFormProps = {
  label: string;
  placeholder?: string;
  button: string;
  maxLength?: number;
  isNumber?: boolean;
  /** Whether this can be sent. */
  isReady: (words: string) => boolean;
  /** Goes when nothing is typed, such as letters that were tapped. */
  otherwise?: string;
  /** For the moment, such as between two rounds: the field keeps the focus and what is typed. */
  isResting?: boolean;
  /** For those who only watch. */
  disabled?: boolean;
  onSend: (words: string) => Promise<Arrival>;
};

/** What is typed, and what did not get through and waits until the field is empty again. */
type Typed = { words: string; lost: readonly string[] };

/**
 * One line to type and send, again and again: the field is empty at once and keeps the focus. What did not arrive comes
 * back to it, but never over what is typed by then.
 */
export function AnswerForm({
  label,
  placeholder,
  button,
  maxLength,
  isNumber = false,
  isReady,
  otherwise,
  isResting = false,
  disabled = false,
  onSend,
}: AnswerFormProps) {
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  const [{ words }, setTyped] = useState<Typed>({ words: '', lost: [] });
  const given = words.trim() || (otherwise ?? '');
  const canSend = !isResting && isReady(given);

  async function submit(event: SubmitEvent) {
    event.preventDefault();
    if (!canSend) return;
    // A phone shows its keyboard then: not for what was tapped.
    if (words) field.current?.focus();
    setTyped(({ lost }) => ({ words: lost[0] ?? '', lost: lost.slice(1) }));
    const arrival = await onSend(given);
    // A refused word would stand in the way of the letters that are tapped next.
    if (arrival === 'taken' || arrival === 'late' || (arrival === 'refused' && otherwise !== undefined))
      return;
    setTyped((now) => {
      if (now.words === '') return { ...now, words: given };
      return arrival === 'lost' ? { ...now, lost: [...now.lost, given] } : now;
    });
    // The next word may be typed right over a refused one.
    if (arrival === 'refused' && field.current?.value === '')
      requestAnimationFrame(() => field.current?.select());
  }

  return (
    <form className={style.form} onSubmit={(event) => void submit(event)}>
      <label htmlFor={id} className={text.hidden}>
        {label}
      </label>
      <input
        ref={field}
        id={id}
        className={fields.control}
        type={isNumber ? 'number' : 'text'}
        inputMode={isNumber ? 'numeric' : undefined}
        min={isNumber ? -9999 : undefined}
        max={isNumber ? 9999 : undefined}
        dir="auto"
        autoComplete="off"
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        enterKeyHint="send"
        placeholder={placeholder}
        maxLength={maxLength}
        readOnly={isResting}
        disabled={disabled}
        value={words}
        onChange={({ target }) => setTyped((now) => ({ ...now, words: target.value }))}
      />
      <Button type="submit" variant="secondary" disabled={disabled || !canSend}>
        {button}
      </Button>
    </form>
  );
}
