import { type KeyboardEvent, type ReactNode, type RefObject, useId, useState } from 'react';
import { translate } from '../words.ts';
import { editBox } from './edit-box.ts';
import { MentionList, mentionRowId } from './mention-list.tsx';
import { byWord, type MentionPerson } from './mentions.ts';
import { insertAtSelection } from './text-tools.ts';

type Mentions = {
  /** The place of the caret, after every change and every move of it; null when the box loses the focus. */
  follow: (caret: number | null) => void;
  /** Closes the list when the caret has left the name. */
  stay: (caret: number) => void;
  /** Tells whether the key was for the list. */
  onKeyDown: (event: KeyboardEvent) => boolean;
  /** Tells readers of the page about the list, for the text box. */
  attributes: object;
  list: ReactNode;
  /** How many people it offers, to be read out. */
  status: string;
};

type Options = {
  /** Of the list. */
  label?: string;
  search?: typeof byWord;
  onPick?: (person: MentionPerson) => void;
};

/** Offers people while somebody types "@" and a name into a text box. */
export function useMentions(
  box: RefObject<HTMLTextAreaElement | null>,
  value: string,
  people: readonly MentionPerson[],
  { label = translate('Tag someone'), search = byWord, onPick }: Options = {},
): Mentions {
  const id = useId();
  const [caret, setCaret] = useState<number | null>(null);
  const [active, setActive] = useState(0);
  const typed = caret === null ? null : search.find(value, caret);
  const matches = typed ? search.match(people, typed.query) : [];

  function follow(caret: number | null) {
    setCaret(caret);
    setActive(0);
  }
  const stay = (place: number) => setCaret((now) => (now === place ? now : null));

  function pick(person: MentionPerson) {
    if (!box.current || !typed || caret === null) return;
    editBox(box.current, (text) => insertAtSelection(text, typed.start, caret, `@${person.name} `));
    onPick?.(person);
    // Somebody else's name may begin with this one.
    setCaret(null);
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

  const always = { follow, stay, onKeyDown };
  if (matches.length === 0) return { ...always, attributes: {}, list: null, status: '' };
  return {
    ...always,
    attributes: {
      'aria-autocomplete': 'list',
      'aria-haspopup': 'listbox',
      'aria-controls': id,
      'aria-activedescendant': mentionRowId(id, active),
    },
    list: (
      <MentionList {...{ id, active, label }} people={matches} onPick={pick} onClose={() => setCaret(null)} />
    ),
    status:
      matches.length === 1
        ? translate('1 person matches. Use the arrow keys and Enter.')
        : translate('{n} people match. Use the arrow keys and Enter.', { n: matches.length }),
  };
}
