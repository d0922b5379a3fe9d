import { ChevronDown } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { describedBy } from '#web/foundation/ui/fields.tsx';
import { openByKeys } from '#web/foundation/ui/open-by-keys.ts';
import { useRest } from '#web/foundation/ui/use-rest.ts';
import style from './inline-select.module.css';

type InlineSelectProps = {
  label: string;
  value: string;
  /** Whether the person may choose. Otherwise it is a fact like any other. */
  isOpen: boolean;
  isSaving: boolean;
  hint?: ReactNode;
  /** Where the help points to. */
  help?: string;
  /** At the end of its line. */
  beside?: ReactNode;
  onChoose: (value: string) => void;
  children: ReactNode;
};

/** A fact that can be changed: its name, then the value, which opens the list. */
export function InlineSelect({
  label,
  value,
  isOpen,
  isSaving,
  hint,
  help,
  beside,
  onChoose,
  children,
}: InlineSelectProps) {
  const id = useId();
  const { rests, control } = useRest<HTMLSelectElement>({ disabled: !isOpen || isSaving });
  return (
    <>
      <label htmlFor={id} className={style.label}>
        {label}
      </label>
      <div className={style.line} data-help={help}>
        <span className={style.select}>
          <select
            id={id}
            value={value}
            {...control}
            {...describedBy(id, { hint })}
            onKeyDown={openByKeys}
            onChange={({ target }) => !rests && onChoose(target.value)}
          >
            {children}
          </select>
          {isOpen && <ChevronDown />}
        </span>
        {beside}
      </div>
      {hint && (
        <p id={`${id}-hint`} className={style.hint}>
          {hint}
        </p>
      )}
    </>
  );
}
