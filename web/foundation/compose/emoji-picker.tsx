/*
 * Shows emoji in named groups with a search field above them, and reports each pick to its owner
 * without closing. The typed words decide which groups are drawn: the recent ones and the whole
 * catalogue while the field is blank, only matching names otherwise. Keys in the search field work
 * on that same filtered result, so Enter takes the first emoji on show.
 */
import { Search } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { classes } from '../look/classes.ts';
import controls from '../look/controls.module.css';
import text from '../look/text.module.css';
import { openerOf } from '../ui/use-floating.ts';
import { translate } from '../words.ts';
import { emojiGroups, type NamedEmoji, recentEmoji } from './emoji-catalogue.ts';
import style from './emoji-picker.module.css';
import { keepFocusProps } from './keep-focus.ts';
import { PickerFrame } from './picker-frame.tsx';
import { walkByArrow } from './walk-by-arrow.ts';

export type EmojiPickerProps = {
  /** The button that opens the picker names it in `aria-controls`. */
  id: string;
  pick: (emoji: string) => void;
  close: () => void;
  /** Lead to other pickers. */
  tabs?: ReactNode;
};

/** It stays open while one picks. */
export function EmojiPicker({ id, pick, close, tabs }: EmojiPickerProps) {
  const ref = useRef<HTMLDivElement>(null);
  const search = useRef<HTMLInputElement>(null);
  const [words, setWords] = useState('');
  // Read once, when the picker opens. Picks made meanwhile do not reorder the list under the
  // person's pointer.
  const [recent] = useState(recentEmoji);
  useEffect(() => {
    // Focus moves to the search only if nothing holds it or the opening button does. Taking it
    // from a text box would interrupt writing there.
    const focused = document.activeElement;
    // By keyboard, or in place of another picker. A press leaves the focus in the text box.
    const isFree = focused === document.body || (ref.current && focused === openerOf(ref.current));
    if (isFree) search.current?.focus();
  }, []);

  // Spaces alone count as no search. While searching, the recent group is left out, as its emoji
  // would show up a second time beside their catalogue group.
  const groups = words.trim()
    ? emojiGroups.map(({ name, emoji }) => ({ name: translate(name), emoji: emoji.filter(isNamed(words)) }))
    : [
        { name: translate('Recently used'), emoji: recent },
        ...emojiGroups.map(({ name, emoji }) => ({ name: translate(name), emoji })),
      ];
  // Empty groups go, heading and all, so the first group here has at least one emoji and
  // `onSearchKey` can take its first as the best match.
  const found = groups.filter(({ emoji }) => emoji.length > 0);

  // Keys other than ArrowDown and Enter return before `preventDefault`, so typing works as usual.
  // Enter in a blank field picks nothing, but is still kept from the form.
  function onSearchKey(event: KeyboardEvent) {
    // During composition, as with Japanese input, Enter confirms the word being written and must
    // not pick an emoji.
    if (event.nativeEvent.isComposing) return;
    const [best] = found[0]?.emoji[0] ?? [];
    if (event.key === 'ArrowDown') ref.current?.querySelector('button')?.focus();
    else if (event.key !== 'Enter') return;
    else if (best && words.trim()) pick(best);
    // Enter would send the form around the picker.
    event.preventDefault();
  }

  return (
    <PickerFrame ref={ref} id={id} label={translate('Emoji')} close={close}>
      {tabs}
      <label className={classes(controls.search, style.search)}>
        <Search />
        <input
          ref={search}
          aria-label={translate('Search emoji')}
          placeholder={translate('Search emoji')}
          autoComplete="off"
          value={words}
          onChange={(event) => setWords(event.target.value)}
          onKeyDown={onSearchKey}
        />
      </label>
      <div className={style.groups} {...walkByArrow}>
        {found.map(({ name, emoji }) => (
          <EmojiGroup key={name} {...{ name, emoji, pick }} />
        ))}
        {found.length === 0 && <p className={text.muted}>{translate('No emoji found. Try other words.')}</p>}
      </div>
    </PickerFrame>
  );
}

type EmojiGroupProps = { name: string; emoji: readonly NamedEmoji[]; pick: (emoji: string) => void };

function EmojiGroup({ name, emoji, pick }: EmojiGroupProps) {
  // Ties the section to its heading, so that a screen reader can announce the group by its name.
  const headingId = useId();
  return (
    <section aria-labelledby={headingId}>
      <h3 id={headingId}>{name}</h3>
      <div className={style.grid}>
        {emoji.map(([one, word]) => (
          <button
            key={one}
            type="button"
            aria-label={translate(word)}
            title={translate(word)}
            {...keepFocusProps}
            onClick={() => pick(one)}
          >
            {one}
          </button>
        ))}
      </div>
    </section>
  );
}

/**
 * Prepares the words once and returns the test for `filter`. The match is by any part of the
 * translated name, in either case: " Heart" finds "red heart" where names are shown in English.
 */
const isNamed = (words: string) => {
  const wanted = words.trim().toLowerCase();
  return ([, name]: NamedEmoji) => translate(name).toLowerCase().includes(wanted);
};
