import { type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import style from './entry.module.css';

export const CODE_DIGITS = 8;

/** People read codes out in groups, and write them down with blanks and dashes. */
export const supportCodeDigits = (text: string): string => text.replaceAll(/\D/g, '').slice(0, CODE_DIGITS);

type CodeBoxesProps = {
  value: string;
  onChange: (code: string) => void;
  hasFailed: boolean;
  disabled: boolean;
};

/** Eight boxes in sight, and over them the one field into which the code is typed or pasted. */
export function CodeBoxes({ value, onChange, hasFailed, disabled }: CodeBoxesProps) {
  const [hasFocus, setFocus] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  // The person reads the code out by now, or once more.
  useEffect(() => {
    if (!disabled) input.current?.focus();
  }, [disabled]);
  const code = supportCodeDigits(value);
  const active = hasFocus && !disabled ? Math.min(code.length, CODE_DIGITS - 1) : -1;
  // Digits come and go at the end alone: no other place in the row of boxes could be seen.
  const toEnd = ({ currentTarget }: SyntheticEvent<HTMLInputElement>) => {
    const { value: shown, selectionStart, selectionEnd } = currentTarget;
    if (selectionStart === shown.length && selectionEnd === shown.length) return;
    currentTarget.setSelectionRange(shown.length, shown.length);
  };
  return (
    <div dir="ltr" className={classes(style.code, hasFailed && style.failed)}>
      <div aria-hidden="true">
        {Array.from({ length: CODE_DIGITS }, (_, place) => (
          <i
            key={place}
            className={classes(place < code.length && style.filled, place === active && style.active)}
          >
            {code[place]}
          </i>
        ))}
      </div>
      <input
        ref={input}
        aria-label={translate('Code|digits')}
        inputMode="numeric"
        autoComplete="one-time-code"
        maxLength={CODE_DIGITS}
        pattern="[0-9]*"
        spellCheck={false}
        aria-invalid={hasFailed || undefined}
        disabled={disabled}
        value={code}
        onChange={({ target }) => onChange(supportCodeDigits(target.value))}
        onPaste={(event) => {
          event.preventDefault();
          onChange(supportCodeDigits(event.clipboardData.getData('text')));
        }}
        onFocus={(event) => {
          setFocus(true);
          toEnd(event);
        }}
        onBlur={() => setFocus(false)}
        onClick={toEnd}
        onSelect={toEnd}
      />
    </div>
  );
}
