/*
 * Lets one tick colleagues who are not in the call and rings them all with one request. The team
 * list is narrowed twice, first to those who can be rung and then to those who match the search,
 * while the ticks are kept apart from both. When the server answers, the store gets the new call,
 * a toast tells of it and the sheet closes. When the request fails, the sheet stays open with its
 * ticks, ready for another try.
 */
import { useMutation } from '@tanstack/react-query';
import { Bot, Phone } from 'lucide-react';
import { useState } from 'react';
import type { Call } from '#shared/records/calls.ts';
import { MOST_IN_CALL } from '#shared/vocabulary/calls.ts';
import { ApiError } from '#web/foundation/api.ts';
import { usePeople } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { CallSheet } from '../public/call-sheet.tsx';
import { ringMore } from '../queries.ts';
import { calls } from '../store/calls.ts';
import options from './more-options-sheet.module.css';
import { PersonSearch, PersonTicks, peopleCalled } from './person-ticks.tsx';

type AddPeopleSheetProps = {
  call: Call;
  onClose: () => void;
  /** Missing while it cannot be added. */
  onAddSibbo?: (() => void) | undefined;
};

/** Rings more colleagues into the call. */
export function AddPeopleSheet({ call, onClose, onAddSibbo }: AddPeopleSheetProps) {
  const toast = useToast();
  const { data: team, error } = usePeople();
  const [typed, setTyped] = useState('');
  // Membership ids in the order of ticking. They are held here and not in the list, so a search
  // that hides a person does not untick them.
  const [ticked, setTicked] = useState<readonly string[]>([]);
  // Whoever is ringing already holds a place, just like those who joined. People in another state
  // hold none and are offered again.
  const here = new Set(
    call.people
      .filter(({ state }) => state === 'joined' || state === 'ringing')
      .map(({ membershipId }) => membershipId),
  );
  // Stays undefined until the team has loaded, which is how the sheet tells loading from an empty
  // list. Guests and the caller are left out.
  const candidates = team?.filter(
    ({ membershipId, guest }) => !guest && membershipId !== call.identity && !here.has(membershipId),
  );
  const found = peopleCalled(candidates ?? [], typed);
  const n = ticked.length;
  // With room for 50 and 48 here, two may be ticked; a third shows the notice and disables the
  // button. The limit is worked out at each render, so it tightens when others join while the
  // sheet is open.
  const isTooMany = n > MOST_IN_CALL - here.size;
  const ringing = useMutation({
    mutationFn: () => ringMore(call.id, ticked),
    // Runs only on success. The answer goes to the store before the sheet closes, so the call
    // already has the new people when it comes back into view.
    onSuccess: (answer) => {
      calls.applyCall(answer);
      const [first] = ticked;
      // Only the toast for a single person uses the name; with more, the number is told.
      const name = team?.find(({ membershipId }) => membershipId === first)?.name ?? '';
      toast(n === 1 ? translate('Ringing {name}…', { name }) : translate('Ringing {n} people…', { n }));
      onClose();
    },
  });
  // An ApiError is shown in its own words, other failures with a general sentence. In the list,
  // candidates is checked before found, because found is also empty while the team is loading and
  // would wrongly say that everyone is in the call.
  return (
    <CallSheet
      title={translate('Add people')}
      onClose={onClose}
      full
      top={
        <>
          {onAddSibbo && (
            <div className={options.items}>
              <button type="button" onClick={onAddSibbo}>
                <Bot />
                <span>
                  {translate('Add Sibbo')}
                  <small>{translate('Takes notes. Everyone is told.')}</small>
                </span>
              </button>
            </div>
          )}
          <PersonSearch typed={typed} onType={setTyped} />
          <p className={fields.hint}>{translate('They get this call only, not the chat or its files.')}</p>
          {isTooMany && (
            <Notice kind="error">{translate('A call holds up to {n} people.', { n: MOST_IN_CALL })}</Notice>
          )}
          {ringing.error && (
            <Notice kind="error">
              {ringing.error instanceof ApiError
                ? ringing.error.message
                : translate('They could not be added. Try again.')}
            </Notice>
          )}
        </>
      }
      footer={
        <>
          <Button
            icon={<Phone />}
            disabled={n === 0 || isTooMany}
            busy={ringing.isPending}
            onClick={() => ringing.mutate()}
          >
            {n > 0 ? translate('Ring {n}', { n }) : translate('Ring')}
          </Button>
          <Button variant="secondary" onClick={onClose}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <ErrorNotice error={error} />
      {!candidates && !error && <Loading />}
      {candidates &&
        (found.length === 0 ? (
          <p className={fields.hint}>
            {typed.trim()
              ? translate('Nothing called that.')
              : translate('Everyone on your team is already in this call.')}
          </p>
        ) : (
          <PersonTicks
            label={translate('People on your team')}
            people={found}
            ticked={ticked}
            onTick={setTicked}
          />
        ))}
    </CallSheet>
  );
}
