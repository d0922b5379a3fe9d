/*
 * Lists the chosen targets as chips, each with a button that hands its key to `onRemove`. It keeps
 * no state: a chip goes away once the parent passes a `chosen` without it.
 */
import { X } from 'lucide-react';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import fields from '#web/foundation/ui/fields.module.css';
import { translate } from '#web/foundation/words.ts';
import style from './chosen-targets.module.css';
import type { ShareTarget } from './share-targets.ts';

type ChosenTargetsProps = {
  title: string;
  /** Below whatever heads the place. */
  heading?: 'h2' | 'h3';
  chosen: readonly ShareTarget[];
  /**
   * Blocks the remove buttons only; the chips stay in view.
   */
  disabled: boolean;
  /**
   * Gets the target's `key`, since nothing keeps two labels from being the same.
   */
  onRemove: (key: string) => void;
  /** Tells that no further one can be chosen. */
  full?: string | false;
};

/** Where something will go, while people still choose. Nothing without a place. */
export function ChosenTargets({
  title,
  heading: Heading = 'h3',
  chosen,
  disabled,
  onRemove,
  full,
}: ChosenTargetsProps) {
  // This drops the `full` hint too, so that one shows only while something is chosen.
  if (chosen.length === 0) return null;
  return (
    <section className={style.chosen}>
      <Heading>{title}</Heading>
      <ul aria-label={translate('Chosen')}>
        {chosen.map(({ key, label }) => (
          <li key={key} className={controls.chip}>
            <span dir="auto" className={text.clip} title={label}>
              {label}
            </span>
            <button
              type="button"
              aria-label={translate('Remove {name}', { name: label })}
              title={translate('Remove {name}', { name: label })}
              disabled={disabled}
              onClick={() => onRemove(key)}
            >
              <X />
            </button>
          </li>
        ))}
      </ul>
      {full && <p className={fields.hint}>{full}</p>}
    </section>
  );
}
