import { type KeyboardEvent, type ReactNode, type RefObject, useId, useState } from 'react';
import { editBox } from './edit-box.ts';
import { MentionList, mentionRowId } from './mention-list.tsx';
import { findMentionQuery, type MentionPerson, matchMentionPeople } from './mentions.ts';
import { insertAtSelection } from './text-tools.ts';

type Mentions = {
  /** The place of the caret, after every change and every move of it; null when the box loses the focus. */
  follow: (caret: number | null) => void;
  /** Tells whether the key was for the list. */
  onKeyDown: (event: KeyboardEvent) => boolean;
  /** Tells readers of the page about the list, for the text box. */
  attributes: object;
  list: ReactNode;
};

/** Offers people while somebody types "@" and a name into a text box. */
export function useMentions(
  box: RefObject<HTMLTextAreaElement | null>,
  value: string,
  people: readonly MentionPerson[],
): Mentions {
  const id = useId();
  const [caret, setCaret] = useState<number | null>(null);
  const [active, setActive] = useState(0);
  const typed = caret === null ? null : findMentionQuery(value, caret);
  const matches = typed ? matchMentionPeople(people, typed.query) : [];

  function follow(caret: number | null) {
    setCaret(caret);
    setActive(0);
  }
  function pick({ name }: MentionPerson) {
    if (!box.current || !typed || caret === null) return;
    editBox(box.current, (text) => insertAtSelection(text, typed.start, caret, `@${name} `));
  }
  function onKeyDown(event: KeyboardEvent): boolean {
    const person = matches[active];
    if (!person || event.nativeEvent.isComposing) return false;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) setActive((active + step + matches.length) % matches.length);
    else if (event.key === 'Enter' || event.key === 'Tab') pick(person);
    else if (event.key === 'Escape') setCaret(null);
    else return false;
    event.preventDefault();
    return true;
  }

  if (matches.length === 0) return { follow, onKeyDown, attributes: {}, list: null };
  return {
    follow,
    onKeyDown,
    attributes: {
      'aria-autocomplete': 'list',
      'aria-haspopup': 'listbox',
      'aria-controls': id,
      'aria-activedescendant': mentionRowId(id, active),
    },
    list: <MentionList {...{ id, active }} people={matches} onPick={pick} onClose={() => setCaret(null)} />,
  };
}
