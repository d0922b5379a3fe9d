import type { KeyboardEvent } from 'react';
import type { Person } from '#shared/records/people.ts';
import { useSmallTouchScreen } from '#web/foundation/compose/small-touch-screen.ts';
import fields from '#web/foundation/ui/fields.module.css';
import { translate } from '#web/foundation/words.ts';

type FindSomeoneProps = {
  typed: string;
  onType: (typed: string) => void;
  /** Enter takes the first one that is called so. */
  onTakeFirst: () => void;
  placeholder?: string;
};

/** Shortens a list of people of whom one ticks some. One types at once, and goes on typing after each. */
export function FindSomeone({ typed, onType, onTakeFirst, placeholder }: FindSomeoneProps) {
  const hasTouchKeyboard = useSmallTouchScreen();
  const takeFirst = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || typed.trim() === '') return;
    event.preventDefault();
    onTakeFirst();
  };
  return (
    <input
      type="search"
      className={fields.control}
      aria-label={translate('Find someone')}
      placeholder={placeholder ?? translate('Find someone')}
      autoComplete="off"
      // oxlint-disable-next-line jsx-a11y/no-autofocus -- whoever opens the list looks for somebody
      autoFocus={!hasTouchKeyboard}
      value={typed}
      onChange={({ target }) => onType(target.value)}
      onKeyDown={takeFirst}
    />
  );
}

export const isCalled = ({ name }: Pick<Person, 'name'>, typed: string): boolean =>
  name.toLowerCase().includes(typed.trim().toLowerCase());
