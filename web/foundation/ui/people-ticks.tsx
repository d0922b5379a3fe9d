import type { ReactNode } from 'react';
import type { NamedPerson } from '#shared/records/people.ts';
import controls from '../look/controls.module.css';
import fields from './fields.module.css';
import style from './people-ticks.module.css';

type PeopleTicksProps = {
  legend: ReactNode;
  /** Between the legend and the people. */
  hint?: ReactNode;
  people: readonly NamedPerson[];
  /** Their memberships, in the order in which they were ticked. */
  ticked: readonly string[];
  disabled?: boolean;
  /** Once so many are ticked, the others have to wait. */
  most?: number;
  /** Why somebody cannot be ticked, in a few words. */
  obstacleFor?: (membershipId: string) => string | undefined;
  onChange: (ticked: string[]) => void;
};

/** Several people of the team, each with a tick box. */
export function PeopleTicks({
  legend,
  hint,
  people,
  ticked,
  disabled = false,
  most = Number.POSITIVE_INFINITY,
  obstacleFor,
  onChange,
}: PeopleTicksProps) {
  return (
    <fieldset className={fields.field} disabled={disabled}>
      <legend>{legend}</legend>
      {hint}
      <div className={style.people}>
        {people.map(({ membershipId: id, name }) => {
          const isTicked = ticked.includes(id);
          const obstacle = obstacleFor?.(id);
          return (
            <label key={id} className={controls.choice}>
              <input
                type="checkbox"
                checked={isTicked}
                disabled={!isTicked && (ticked.length >= most || obstacle !== undefined)}
                onChange={() => onChange(isTicked ? ticked.filter((other) => other !== id) : [...ticked, id])}
              />
              <span dir="auto">
                {name}
                {obstacle && <small>{obstacle}</small>}
              </span>
            </label>
          );
        })}
      </div>
    </fieldset>
  );
}
