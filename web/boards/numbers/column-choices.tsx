/*
 * Lets a person say which column holds what, each in a select of the headings found in the file.
 * It keeps no state: a pick goes out through `onChoice` as the changed part of the choice, and the
 * caller merges it. The line for the difference has no select, since it follows from plan and
 * actual.
 */
import { Check, ChevronDown, CircleQuestionMark } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ReportLayout } from '#shared/records/boards.ts';
import { translate } from '#web/foundation/words.ts';
import style from './numbers.module.css';

/** What the person chose, or the guess that they left as it was. Without a line-name column there is no table. */
export type Choice = Omit<ReportLayout, 'sheet' | 'label'> & {
  label: string | null;
  isColoured: boolean;
};

type ColumnChoicesProps = {
  choices: readonly string[];
  choice: Choice;
  onChoice: (change: Partial<Choice>) => void;
};

/** Which columns of the file have the names, the plan and what happened. */
export function ColumnChoices({ choices, choice, onChoice }: ColumnChoicesProps) {
  const { label, plan, actual } = choice;
  // Undefined leaves the attribute out. React would write a false as the text "false", and a style
  // rule that asks just for the attribute would still match.
  const line = (name: string, isSet: boolean, content: ReactNode) => (
    <li data-set={isSet || undefined}>
      {isSet ? <Check /> : <CircleQuestionMark />}
      <span>{name}</span>
      {content}
    </li>
  );
  // A select has no null, so the empty string stands for it in both directions. Without `none` the
  // empty option is disabled, and a column once picked can be swapped but not cleared.
  const pick = (
    name: string,
    value: string | null,
    onPick: (heading: string | null) => void,
    none?: string,
  ) => {
    // A chosen heading can be absent from the list, for example after another heading row was
    // clicked. It is then put in front, so that the select still shows it: "Budget" with the
    // choices "Name" and "Plan" gives "Budget", "Name", "Plan".
    const isListed = value === null || choices.includes(value);
    return (
      <span className={style.pick}>
        <select
          aria-label={translate('{name}: Pick a column', { name })}
          value={value ?? ''}
          onChange={({ target }) => onPick(target.value || null)}
        >
          <option value="" disabled={none === undefined}>
            {none ?? translate('Pick a column')}
          </option>
          {(isListed ? choices : [value, ...choices]).map((heading) => (
            <option key={heading} value={heading}>
              {heading}
            </option>
          ))}
        </select>
        <ChevronDown />
      </span>
    );
  };
  const [names, planned, happened] = [translate('Line names'), translate('Plan'), translate('What happened')];
  const none = translate('None');
  // The change is merged first because `choice` still holds the old column. Each pick sets the
  // colours anew: on once both columns are there, off when either becomes None, whatever the
  // checkbox said before.
  const withColours = (change: Pick<Choice, 'plan'> | Pick<Choice, 'actual'>) => {
    const next = { ...choice, ...change };
    onChoice({ ...change, isColoured: next.plan !== null && next.actual !== null });
  };
  return (
    <ul className={style.columns}>
      {line(
        names,
        label !== null,
        pick(names, label, (heading) => onChoice({ label: heading })),
      )}
      {line(
        planned,
        plan !== null,
        pick(planned, plan, (heading) => withColours({ plan: heading }), none),
      )}
      {line(
        happened,
        actual !== null,
        pick(happened, actual, (heading) => withColours({ actual: heading }), none),
      )}
      {line(
        translate('Difference'),
        plan !== null && actual !== null,
        <em>{translate('We work it out')}</em>,
      )}
    </ul>
  );
}
