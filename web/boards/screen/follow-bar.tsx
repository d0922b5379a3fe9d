/*
 * Names the person being followed and offers the ways to go on: the previous or next person,
 * everyone's work or theirs alone, or stopping. It keeps no state of its own; each button calls
 * the store, and the bar draws what the store then holds.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import type { CSSProperties } from 'react';
import { personColour } from '#shared/boards/paint/colours.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Switch } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { personName } from '../people/person-name.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './follow-bar.module.css';

/** While one looks at what somebody else does. */
export function FollowBar({ store }: { store: BoardStore }) {
  const following = useBoardState(store, (state) => state.following);
  // The switch shows the opposite of this: it is on while the work of all is shown, so both its
  // state and its change are negated.
  const onlyTheirs = useBoardState(store, (state) => state.onlyTheirs);
  const people = useBoardState(store, (state) => state.people);
  // Nobody is found when nobody is followed, and also when the followed person is no longer in the
  // list; the bar goes in both cases.
  const person = people.find(({ id }) => id === following);
  if (!person) return null;
  return (
    <div role="group" aria-label={translate('Following')} className={style.bar}>
      <i style={{ '--person': personColour(person) } as CSSProperties} />
      <span>{translate('Following {name}', { name: personName(people, person) })}</span>
      <IconButton
        size="sm"
        label={translate('Previous person')}
        icon={<ChevronLeft className="icon-flip" />}
        onClick={() => store.nextPerson(-1)}
      />
      <IconButton
        size="sm"
        label={translate('Next person')}
        icon={<ChevronRight className="icon-flip" />}
        onClick={() => store.nextPerson(1)}
      />
      <label>
        <Switch checked={!onlyTheirs} onChange={() => store.setOnlyTheirs(!onlyTheirs)} />
        <span>{translate("Show everyone's work")}</span>
      </label>
      <Button variant="secondary" size="sm" onClick={() => store.follow(null)}>
        {translate('Stop following')}
      </Button>
    </div>
  );
}
