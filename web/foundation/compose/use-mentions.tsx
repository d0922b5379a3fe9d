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
  const [caret, setCaret] = useState<number | null>(null);
  const typed = caret === null ? null : search.find(value, caret);
  const { restart, ...suggestions } = useSuggestions(typed ? search.match(people, typed.query) : [], {
    label,
    keyOf: ({ membershipId }) => membershipId,
    row: (person) => <PersonRow person={person} />,
    onPick: pick,
    onClose: () => setCaret(null),
    status: (n) =>
      n === 1
        ? translate('1 person matches. Use the arrow keys and Enter.')
        : translate('{n} people match. Use the arrow keys and Enter.', { n }),
  });

  function pick(person: MentionPerson) {
    if (!box.current || !typed || caret === null) return;
    editBox(box.current, (text) => insertAtSelection(text, typed.start, caret, `@${person.name} `));
    // Somebody else's name may begin with this one.
    setCaret(null);
    onPick?.(person);
  }
  return {
    ...suggestions,
    follow: (caret) => {
      setCaret(caret);
      restart();
    },
    stay: (place) => setCaret((now) => (now === place ? now : null)),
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
