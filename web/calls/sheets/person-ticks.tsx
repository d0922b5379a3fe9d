/*
 * The search field and the tick list with which people to ring are chosen. Neither keeps state:
 * the sheet around them holds the typed text and the ticked ids, filters with peopleCalled and
 * passes the result down.
 */
import { Check } from 'lucide-react';
import type { NamedPerson } from '#shared/records/people.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { PersonAvatar } from '#web/foundation/people.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { translate } from '#web/foundation/words.ts';
import style from './person-ticks.module.css';

/** Those whose name has the typed text anywhere in it. */
export function peopleCalled<Someone extends NamedPerson>(
  people: readonly Someone[],
  typed: string,
): Someone[] {
  // " CAT " becomes "cat" and finds "Cat Cole". Blank text finds everybody, since every name
  // includes the empty string.
  const wanted = typed.trim().toLowerCase();
  return people.filter(({ name }) => name.toLowerCase().includes(wanted));
}

/**
 * Being one constant function, it is called by React only when the field comes and, with null,
 * when it goes. A function made anew at each render would take the focus back each time.
 */
export const focusFirst = (search: HTMLInputElement | null) => search?.focus();

export function PersonSearch({ typed, onType }: { typed: string; onType: (typed: string) => void }) {
  return (
    <input
      type="search"
      className={fields.control}
      aria-label={translate('Find a person')}
      placeholder={translate('Find a person')}
      ref={focusFirst}
      value={typed}
      onChange={({ target }) => onType(target.value)}
    />
  );
}

type PersonTicksProps = {
  /** What these people have in common. */
  label: string;
  people: readonly NamedPerson[];
  /** In the order in which they were ticked. */
  ticked: readonly string[];
  onTick: (ticked: readonly string[]) => void;
};

/** A list of people to ring, of whom one ticks some. */
export function PersonTicks({ label, people, ticked, onTick }: PersonTicksProps) {
  // Ticking c after a and b gives a, b, c; unticking a then gives b, c. A new array is handed up
  // each time, and ids of people whom the search hides stay in it.
  const toggle = (id: string) =>
    onTick(ticked.includes(id) ? ticked.filter((other) => other !== id) : [...ticked, id]);
  return (
    <ul aria-label={label} className={style.people}>
      {people.map(({ membershipId, name }) => (
        <li key={membershipId}>
          <label className={controls.choice}>
            <input
              type="checkbox"
              checked={ticked.includes(membershipId)}
              onChange={() => toggle(membershipId)}
            />
            <PersonAvatar membershipId={membershipId} name={name} size={40} />
            <span dir="auto" className={text.clip} title={name}>
              {name}
            </span>
            {ticked.includes(membershipId) && <Check />}
          </label>
        </li>
      ))}
    </ul>
  );
}
