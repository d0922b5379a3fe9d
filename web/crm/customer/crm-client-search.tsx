/*
 * Searches for CRM clients and offers each match as a button that hands the client to onPick.
 * Typing alone changes only the field; submitting copies the trimmed text into the search that the
 * query runs on. What happens to a picked client is up to the parent, which reports back through
 * busy.
 */
import { Search } from 'lucide-react';
import { useState } from 'react';
import type { CrmClient } from '#shared/records/crm.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useCrmClients } from '../queries.ts';
import style from './crm-client-search.module.css';

type CrmClientSearchProps = {
  /** What was picked is being done. */
  busy?: boolean;
  autoFocus?: boolean;
  /**
   * Gets the whole record, not only its id.
   */
  onPick: (client: CrmClient) => void;
};

/** Finds a client of the CRM by name or address. */
export function CrmClientSearch({ busy = false, autoFocus = false, onPick }: CrmClientSearchProps) {
  const [typed, setTyped] = useState('');
  // Separate from the typed text, so the query does not change with each key, and the line for no
  // matches names what was really searched for.
  const [search, setSearch] = useState('');
  // Id of the client last pressed. While busy, all results are disabled, but only this one shows
  // that it is working.
  const [picked, setPicked] = useState('');
  // An error is shown only when no fetch is running, so an old one gives way to the loading line
  // during a new try.
  const { data, error, isFetching } = useCrmClients(search);
  return (
    <div className={style.search}>
      <form
        className={style.form}
        noValidate
        onSubmit={(event) => {
          event.preventDefault();
          // React passes submit events up through its component tree, even out of a portal. A form
          // around this search would otherwise take it for its own.
          event.stopPropagation();
          setSearch(typed.trim());
        }}
      >
        <TextField
          autoFocus={autoFocus}
          label={translate('Find a client')}
          placeholder={translate('Name or email')}
          autoComplete="off"
          maxLength={120}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
        <Button
          type="submit"
          variant="secondary"
          aria-label={translate('Search Halvo CRM')}
          title={translate('Search Halvo CRM')}
          icon={<Search />}
          disabled={typed.trim() === ''}
        />
      </form>
      <div role="status" className={style.found}>
        {isFetching && <Loading label={translate('Searching Halvo CRM…')} />}
        {data?.length === 0 && <p>{translate('No client matches “{search}”.', { search })}</p>}
        {data?.map((client) => (
          <Button
            key={client.id}
            variant="secondary"
            size="sm"
            busy={busy && picked === client.id}
            disabled={busy}
            onClick={() => {
              // Noted before the parent is told, so the right button is marked once busy comes
              // back as true.
              setPicked(client.id);
              onPick(client);
            }}
          >
            <bdi>{client.name}</bdi>
          </Button>
        ))}
      </div>
      {!isFetching && <ErrorNotice error={error} />}
    </div>
  );
}
