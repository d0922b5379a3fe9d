import { type ComponentProps, type CSSProperties, type RefObject, useEffect, useId } from 'react';
import { TICKET_LIMITS } from '#shared/vocabulary/tickets.ts';
import text from '#web/foundation/look/text.module.css';
import style from './reply-form.module.css';

type ReplyTextProps = Pick<
  ComponentProps<'textarea'>,
  'placeholder' | 'readOnly' | 'onKeyDown' | 'onPaste'
> & {
  rows: number;
  label: string;
  hint?: string;
  /** Missing where `useShownText` puts it in. */
  value?: string;
  onChange: (text: string) => void;
  /** Whoever opened the box wants to write. */
  takesFocus: boolean;
  box: RefObject<HTMLTextAreaElement | null>;
};

/** The words for the customer, without an edge of their own. */
export function ReplyText({
  label,
  hint,
  rows,
  value,
  onChange,
  takesFocus,
  box,
  ...control
}: ReplyTextProps) {
  const id = useId();
  useEffect(() => {
    const field = box.current;
    if (!takesFocus || !field) return;
    // With its buttons, where there is room; the text in any case.
    field.form?.scrollIntoView?.({ block: 'nearest' });
    field.focus();
    field.setSelectionRange(field.value.length, field.value.length);
  }, [box, takesFocus]);
  return (
    <div className={style.text}>
      <label htmlFor={id} className={text.hidden}>
        {label}
      </label>
      <textarea
        {...control}
        ref={box}
        id={id}
        rows={rows}
        style={{ '--rows': rows } as CSSProperties}
        maxLength={TICKET_LIMITS.reply}
        aria-describedby={hint && `${id}-hint`}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
      {hint && <p id={`${id}-hint`}>{hint}</p>}
    </div>
  );
}
