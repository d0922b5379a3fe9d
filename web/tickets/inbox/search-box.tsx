import { Search } from 'lucide-react';
import { type RefObject, useEffect, useState } from 'react';
import { TICKET_LIMITS } from '#shared/vocabulary/tickets.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import style from './filter-bar.module.css';

type SearchBoxProps = {
  ref: RefObject<HTMLInputElement | null>;
  /** What the list shows now. */
  search: string;
  onSearch: (search: string) => void;
};

/** Searches once the person submits the words or leaves the field, not with each letter. */
export function SearchBox({ ref, search, onSearch }: SearchBoxProps) {
  const [typed, setTyped] = useState({ text: search, over: search });
  // Something else searched: a link, the assistant, "Clear".
  if (typed.over !== search) setTyped({ text: search, over: search });

  function take(value: string) {
    if (value.trim() !== search) onSearch(value.trim());
  }

  useEffect(() => {
    // The cross that browsers show in the field tells of itself only so.
    const field = ref.current;
    const submit = () => field?.form?.requestSubmit();
    field?.addEventListener('search', submit);
    return () => field?.removeEventListener('search', submit);
  }, [ref]);

  return (
    <form
      role="search"
      className={style.search}
      onSubmit={(event) => {
        event.preventDefault();
        take(typed.text);
      }}
    >
      <label className={controls.search}>
        <Search />
        <span className={text.hidden}>{translate('Search tickets')}</span>
        <input
          ref={ref}
          type="search"
          enterKeyHint="search"
          autoComplete="off"
          maxLength={TICKET_LIMITS.search}
          placeholder={translate('Search by subject, person or #number')}
          value={typed.text}
          onChange={({ target }) => setTyped({ text: target.value, over: search })}
          onBlur={({ relatedTarget }) => {
            // Whoever presses a ticket wants to open it, not to see it replaced under the pointer.
            if (!relatedTarget?.closest('a')) take(typed.text);
          }}
        />
      </label>
    </form>
  );
}
