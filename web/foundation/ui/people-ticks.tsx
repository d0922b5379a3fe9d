import type { NamedPerson } from '#shared/records/people.ts';
import controls from '../look/controls.module.css';
import style from './people-ticks.module.css';

type PeopleTicksProps = {
  legend: string;
  people: readonly NamedPerson[];
  /** Their memberships, in the order in which they were ticked. */
  ticked: readonly string[];
  disabled?: boolean;
  onChange: (ticked: string[]) => void;
};

/** Several people of the team, each with a tick box. */
export function PeopleTicks({ legend, people, ticked, disabled = false, onChange }: PeopleTicksProps) {
  return (
    <fieldset className={style.group} disabled={disabled}>
      <legend>{legend}</legend>
      <div className={style.people}>
        {people.map(({ membershipId: id, name }) => (
          <label key={id} className={controls.choice}>
            <input
              type="checkbox"
              checked={ticked.includes(id)}
              onChange={({ target }) =>
                onChange(target.checked ? [...ticked, id] : ticked.filter((other) => other !== id))
              }
            />
            <span dir="auto">{name}</span>
          </label>
        ))}
      </div>
    </fieldset>
  );
}
