/*
 * Offers the clients that a CRM search finds and hands the ticked addresses to the caller's `add`.
 * Ticks live in this component's own state, apart from the search result, so they last while
 * `searched` changes. The address list belongs to the caller and comes in as `list`, which takes
 * clients already added out of the offer.
 */
import { useState } from 'react';
import type { CrmClientEmail } from '#shared/records/addresses.ts';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { useCrmClientEmails } from '../public/queries.ts';
import style from './addresses.module.css';

type CrmAddressesProps = {
  list: readonly string[];
  searched: string;
  /** Answers nothing when they could not be added. */
  add: (addresses: string) => readonly string[] | undefined;
  onPicked?: (clients: CrmClientEmail[]) => void;
};

/** Clients in the CRM, to tick those whose addresses are wanted. */
export function CrmAddresses({ list, searched, add, onPicked }: CrmAddressesProps) {
  const { data = [] } = useCrmClientEmails(searched, true);
  const [ticked, setTicked] = useState<readonly CrmClientEmail[]>([]);
  // A client without an address stays, to be shown as such. The lookup counts on `list` being in
  // lower case.
  const offered = data.filter(({ email }) => email === null || !list.includes(email.toLowerCase()));
  // With ticks left from an earlier search the button must stay, even when this one finds nobody
  // new.
  if (offered.length === 0 && ticked.length === 0) return null;

  function addTicked() {
    // A refusal keeps the ticks, so nothing has to be picked again.
    if (!add(ticked.map(({ email }) => email).join(','))) return;
    setTicked([]);
    // `ticked` is still this render's array here, so emptying the state has not emptied it.
    onPicked?.([...ticked]);
  }
  return (
    <div className={style.crm}>
      <p className={text.muted}>{translate('From Halvo CRM')}</p>
      {offered.map((client) => {
        const { id, name, email } = client;
        if (email === null) {
          return (
            <p key={id} className={text.muted}>
              {translate('{name}, no email address', { name })}
            </p>
          );
        }
        // Id and address together make a tick, so two addresses of one client are ticked apart.
        const others = ticked.filter((other) => other.id !== id || other.email !== email);
        return (
          <label key={`${id} ${email}`} className={controls.choice}>
            <input
              type="checkbox"
              checked={others.length < ticked.length}
              onChange={({ target }) => setTicked(target.checked ? [...others, client] : others)}
            />
            <bdi>
              {name} — {email.toLowerCase()}
            </bdi>
          </label>
        );
      })}
      {ticked.length > 0 && (
        <Button variant="secondary" size="sm" {...keepFocusProps} onClick={addTicked}>
          {translate('Add ticked ({count})', { count: ticked.length })}
        </Button>
      )}
    </div>
  );
}
