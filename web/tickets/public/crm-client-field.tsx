/*
 * Shows either the linked client, as a button that unlinks it, or a search for one; the parent's
 * `client` decides which. The two replace each other on the page, so the search loses its text
 * once a client is picked and starts empty after unlinking.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import type { CrmClientEmail } from '#shared/records/addresses.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import style from '../addresses/addresses.module.css';
import { useCrmClientEmails, useSearched } from './queries.ts';

/**
 * Leaves out the address: what is linked is the client, whichever of its addresses was found.
 */
export type LinkedClient = Pick<CrmClientEmail, 'id' | 'name' | 'url'>;

type CrmClientFieldProps = { client: LinkedClient | null; onChange: (client: LinkedClient | null) => void };

/** The client in the CRM that a new e-mail belongs to. */
export function CrmClientField({ client, onChange }: CrmClientFieldProps) {
  return (
    <div className={style.addresses}>
      <p className={classes(text.small, text.soft)}>{translate('Client in Halvo CRM (optional)')}</p>
      {client ? (
        <div className={style.chips}>
          <button
            type="button"
            aria-label={translate('Remove {name}', { name: client.name })}
            className={classes(controls.chip, style.chip)}
            onClick={() => onChange(null)}
          >
            <bdi>{client.name}</bdi>
            <X />
          </button>
        </div>
      ) : (
        <ClientSearch onPick={onChange} />
      )}
    </div>
  );
}

/**
 * Counts clients, not entries, because the cut comes after the grouping: eight entries of three
 * clients make three buttons.
 */
const MOST_CLIENTS = 6;

/**
 * Groups the entries by id and keeps the first of each group, in the order in which the ids first
 * appear: Oak, Oak, Elm become Oak, Elm. That also keeps the React keys unique. While nothing has
 * been fetched the list is empty and no buttons are drawn.
 */
function ClientSearch({ onPick }: { onPick: (client: LinkedClient) => void }) {
  const [typed, setTyped] = useState('');
  const { data = [] } = useCrmClientEmails(useSearched(typed), true);
  // A client with several addresses comes several times.
  const clients = [...Map.groupBy(data, ({ id }) => id).values()].flatMap(([first]) => first ?? []);
  return (
    <>
      <TextField
        label={translate('Search clients')}
        autoComplete="off"
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
      />
      {clients.length > 0 && (
        <div className={style.chips}>
          {clients.slice(0, MOST_CLIENTS).map(({ id, name, url }) => (
            <Button key={id} variant="secondary" size="sm" onClick={() => onPick({ id, name, url })}>
              <bdi>{name}</bdi>
            </Button>
          ))}
        </div>
      )}
    </>
  );
}
