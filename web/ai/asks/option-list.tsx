/*
 * Draws options as a group of buttons and hands the clicked one to `onPick`; with no options it
 * draws nothing. It keeps no state: the pressed button is the one whose option is the very same
 * object as `current`, so an equal copy wouldn't show as pressed. The first four carry their
 * number, counted from 1.
 */
import { ChevronRight } from 'lucide-react';
import type { AskOption } from '#shared/records/qimo-asks.ts';
import { translate } from '#web/foundation/words.ts';
import style from './ask.module.css';
import { askTicketCount, optionText } from './phrases.ts';

/** As many as have a key of their own. */
export const MOST_KEYS = 4;

type AskOptionListProps = {
  title?: string | undefined;
  options: readonly AskOption[];
  current?: AskOption | undefined;
  onPick: (option: AskOption) => void;
};

export function AskOptionList({ title, options, current, onPick }: AskOptionListProps) {
  if (options.length === 0) return null;
  return (
    <div className={style.list} role="group" aria-label={title ?? translate('Suggestions')}>
      {title && <p className={style.title}>{title}</p>}
      {options.map((option, place) => (
        <button
          key={JSON.stringify([option.label, option.steps, option.match])}
          type="button"
          className={style.option}
          aria-pressed={option === current}
          onClick={() => onPick(option)}
        >
          {place < MOST_KEYS && <kbd>{place + 1}</kbd>}
          <span dir="auto">{optionText(option)}</span>
          <small>{countOf(option)}</small>
          <ChevronRight className="icon-flip" />
        </button>
      ))}
    </div>
  );
}

/**
 * `more` is looked at first, so a list that was cut short reads "200+" whatever its count. Zero
 * without `more` means that nothing is left to do.
 */
function countOf({ count, more }: AskOption): string {
  if (more) return translate('{n} tickets', { n: '200+' });
  return count === 0 ? translate('already done') : askTicketCount(count);
}
