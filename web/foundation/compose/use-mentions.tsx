import { EyeOff } from 'lucide-react';
import { type RefObject, useState } from 'react';
import text from '../look/text.module.css';
import { PersonAvatar } from '../people.tsx';
import { translate } from '../words.ts';
import { editBox } from './edit-box.ts';
import { byWord, type MentionPerson } from './mentions.ts';
import { insertAtSelection } from './text-tools.ts';
import { type Suggestions, useSuggestions } from './use-suggestions.tsx';

type Mentions = Omit<Suggestions, 'restart'> & {
  /** The place of the caret, after every change and every move of it; null when the box loses the focus. */
  follow: (caret: number | null) => void;
  /** Closes the list when the caret has left the name. */
  stay: (caret: number) => void;
};

/** A name, from its "@" to the caret. */
type Typed = { start: number; query: string; caret: number };

type Options = {
  /** Of the list. */
  label?: string;
  search?: typeof byWord;
  onPick?: (person: MentionPerson) => void;
};

/** Offers people while somebody types "@" and a name into a text box. */
export function useMentions(
  box: RefObject<HTMLTextAreaElement | null>,
  people: readonly MentionPerson[],
  { label = translate('Tag someone'), search = byWord, onPick }: Options = {},
): Mentions {
  // Only while somebody types a name: no other letter draws the text box's surroundings anew.
  const [typed, setTyped] = useState<Typed | null>(null);
  const { restart, ...suggestions } = useSuggestions(typed ? search.match(people, typed.query) : [], {
    label,
    keyOf: ({ membershipId }) => membershipId,
    row: (person) => <PersonRow person={person} />,
    onPick: pick,
    onClose: () => setTyped(null),
    status: (n) =>
      n === 1
        ? translate('1 person matches. Use the arrow keys and Enter.')
        : translate('{n} people match. Use the arrow keys and Enter.', { n }),
  });

  function pick(person: MentionPerson) {
    if (!box.current || !typed) return;
    const { start, caret } = typed;
    editBox(box.current, (text) => insertAtSelection(text, start, caret, `@${person.name} `));
    // Somebody else's name may begin with this one.
    setTyped(null);
    onPick?.(person);
  }
  return {
    ...suggestions,
    follow: (caret) => {
      const found = caret === null || !box.current ? null : search.find(box.current.value, caret);
      setTyped(found && caret !== null ? { ...found, caret } : null);
      restart();
    },
    stay: (place) => setTyped((now) => (now?.caret === place ? now : null)),
  };
}

const PersonRow = ({ person }: { person: MentionPerson }) => (
  <>
    <PersonAvatar membershipId={person.membershipId} name={person.name} size={24} />
    <span className={text.clip} dir="auto">
      {person.name}
    </span>
    {person.note && (
      <small>
        <EyeOff />
        {person.note}
      </small>
    )}
  </>
);
