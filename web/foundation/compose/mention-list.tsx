/*
 * Shows the people a mention could mean as a listbox beside the text box. It holds no state of its
 * own: the parent passes the people and the index of the active one, and hears of a pick or a
 * close through callbacks. `useFloating` gets the element, the way to place it and `onClose`.
 */
import { EyeOff } from 'lucide-react';
import { useRef } from 'react';
import { classes } from '../look/classes.ts';
import text from '../look/text.module.css';
import { PersonAvatar } from '../people.tsx';
import menu from '../ui/menu.module.css';
import { placeBeside } from '../ui/place-beside.ts';
import { useFloating } from '../ui/use-floating.ts';
import style from './compose-box.module.css';
import type { MentionPerson } from './mentions.ts';

type MentionListProps = {
  /** The text box names it in `aria-controls`, and the active person's row in `aria-activedescendant`. */
  id: string;
  label: string;
  people: readonly MentionPerson[];
  /**
   * An index into `people`, not a membership id, so it has to be set anew when the list changes.
   * An index outside the list marks nobody as selected.
   */
  active: number;
  onPick: (person: MentionPerson) => void;
  onClose: () => void;
};

/**
 * The row and the text box have to build the id the same way, or `aria-activedescendant` points at
 * nothing: list `people` and index 2 give `people-2`.
 */
export const mentionRowId = (listId: string, index: number): string => `${listId}-${index}`;

/** The people whom a text may mean. The text box keeps the focus and handles the keys. */
export function MentionList({ id, label, people, active, onPick, onClose }: MentionListProps) {
  const ref = useRef<HTMLDivElement>(null);
  useFloating(ref, (list, box) => placeBeside(list, box, { align: 'left', up: false }), onClose);
  return (
    <div
      ref={ref}
      id={id}
      role="listbox"
      popover="manual"
      aria-label={label}
      className={classes(menu.menu, style.people)}
    >
      {people.map((person, index) => (
        <div
          key={person.membershipId}
          id={mentionRowId(id, index)}
          role="option"
          tabIndex={-1}
          aria-selected={index === active}
          onMouseDown={(event) => {
            // Pressing the mouse would otherwise take the focus from the text box. The pick is
            // made on this press too, without waiting for the click.
            event.preventDefault();
            onPick(person);
          }}
        >
          <PersonAvatar {...person} size={24} />
          <span className={text.clip} dir="auto">
            {person.name}
          </span>
          {person.note && (
            <small>
              <EyeOff />
              {person.note}
            </small>
          )}
        </div>
      ))}
    </div>
  );
}
