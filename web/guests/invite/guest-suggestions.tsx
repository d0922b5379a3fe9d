/*
 * Suggests addresses for what is being typed, in two lists: customers emailed before, and clients
 * from the CRM. Both are searched with the same text from `useSearched`. Addresses shown in the
 * first list are left out of the second, and a pick hands only the address to the caller.
 */
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { useCrmClientEmails, useCustomerSuggestions, useSearched } from '#web/tickets/public/queries.ts';
import style from './guests.module.css';

type Suggestion = { name: string | null; email: string };
type GuestSuggestionsProps = { typed: string; hasCrm: boolean; onPick: (email: string) => void };

/** People whom the team knows already. */
export function GuestSuggestions({ typed, hasCrm, onPick }: GuestSuggestionsProps) {
  const searched = useSearched(typed);
  const { data: customers = [] } = useCustomerSuggestions(searched, true);
  // `hasCrm` is passed along here, where the customers' search gets a plain `true`. Both fall back
  // to an empty list until there is an answer.
  const { data: clients = [] } = useCrmClientEmails(searched, hasCrm);
  // The cut to six comes before `known` is built, so a CRM client is dropped only when the same
  // address is really on show. A customer in seventh place can still appear among the clients.
  const before = customers.slice(0, 6);
  const known = new Set(before.map(({ email }) => email.toLowerCase()));
  // Clients without an address are dropped too, since there would be nothing to pick.
  const fromCrm = clients.flatMap(({ name, email }) =>
    email && !known.has(email.toLowerCase()) ? { name, email } : [],
  );
  return (
    <>
      <GuestSuggestionList label={translate('Emailed before')} rows={before} onPick={onPick} />
      <GuestSuggestionList label={translate('From Halvo CRM')} rows={fromCrm.slice(0, 8)} onPick={onPick} />
    </>
  );
}

type ListProps = { label: string; rows: readonly Suggestion[]; onPick: (email: string) => void };

function GuestSuggestionList({ label, rows, onPick }: ListProps) {
  // The label goes as well, so no heading stands over an empty list.
  if (rows.length === 0) return null;
  return (
    <div className={style.suggestions}>
      <small>{label}</small>
      <ul aria-label={label}>
        {rows.map(({ name, email }) => (
          <li key={email}>
            <button
              type="button"
              className={controls.rowButton}
              {...keepFocusProps}
              onClick={() => onPick(email)}
            >
              <span className={text.clip} dir="auto">
                {name || email}
              </span>
              {name && <small>{email}</small>}
            </button>
          </li>
        ))}
      </ul>
    </div>
  );
}
