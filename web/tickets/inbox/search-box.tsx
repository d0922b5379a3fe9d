import { Search } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef } from 'react';
import { TICKET_LIMITS } from '#shared/vocabulary/tickets.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import style from './filter-bar.module.css';

type SearchBoxProps = {
  /** What the list shows now. */
  search: string;
  onSearch: (search: string) => void;
};

/**
 * Searches once the person submits the words or leaves the field, not with each letter: until then the field alone holds
 * them, and a letter draws nothing anew.
 */
export function SearchBox({ search, onSearch }: SearchBoxProps) {
  const ref = useRef<HTMLInputElement>(null);
  function take({ value }: HTMLInputElement) {
    if (value.trim() !== search) onSearch(value.trim());
  }

  useLayoutEffect(() => {
    // Something else may have searched: a link, the assistant, "Clear".
    if (ref.current) ref.current.value = search;
  }, [search]);
  useEffect(() => {
    // The cross that browsers show in the field tells of itself only so.
    const field = ref.current;
    const submit = () => field?.form?.requestSubmit();
    field?.addEventListener('search', submit);
    return () => field?.removeEventListener('search', submit);
  }, []);

  return (
    <form
      role="search"
      className={style.search}
      onSubmit={(event) => {
        event.preventDefault();
        if (ref.current) take(ref.current);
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
          onBlur={({ target, relatedTarget }) => {
            // Whoever presses a ticket wants to open it, not to see it replaced under the pointer.
            if (!relatedTarget?.closest('a')) take(target);
          }}
        />
      </label>
    </form>
  );
}
