/*
 * Draws one tickable row for a person, with avatar, name and a mark for guests. It holds no state:
 * the caller passes `isTicked`, and the box changes once the caller has answered `onToggle` with a
 * new value.
 */
import type { Person } from '#shared/records/people.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './dialogs.module.css';

/**
 * `onToggle` carries no person, so the caller binds it to the one in this row.
 */
type PersonChoiceProps = { person: Person; isTicked: boolean; onToggle: () => void };

/** A row of a list of people of whom one ticks some. */
export function PersonChoice({ person, isTicked, onToggle }: PersonChoiceProps) {
  const { membershipId, name, guest } = person;
  return (
    <label className={controls.choice}>
      <input type="checkbox" checked={isTicked} onChange={onToggle} />
      <PersonAvatar membershipId={membershipId} name={name} size={24} />
      <span className={style.name}>
        <span dir="auto" className={text.clip} title={name}>
          {name}
        </span>
        {guest && <small>{translate('Guest')}</small>}
      </span>
    </label>
  );
}
