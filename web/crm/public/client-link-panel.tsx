/*
 * Shows which CRM client a ticket is linked to and lets people who may discuss it change that.
 * Unlinking, picking a suggestion, picking a search result and adding a new client all become one
 * `Change`, sent through a single mutation. Its pending state therefore blocks the other controls
 * as well. On success the changed ticket goes to `onDone` before the search is emptied and the
 * toast appears.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { Ticket } from '#shared/records/tickets.ts';
import { useMe } from '#web/foundation/me.tsx';
import { keptAttempts, NO_ATTEMPTS, sendOnce } from '#web/foundation/send-once.ts';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { CrmClientSearch } from '../customer/crm-client-search.tsx';
import { changeClient } from '../queries.ts';
import style from './client-link-panel.module.css';
import { CrmLinkTo } from './crm-link-to.tsx';

type ClientLinkPanelProps = {
  ticket: Ticket;
  /** Takes the ticket as it is now. */
  onDone: (ticket: Ticket) => unknown;
};

/**
 * A string links that client, null unlinks the present one, and `create` adds a client and links
 * it. The code tells the two shapes apart by their keys.
 */
type Change = { clientId: string | null } | { create: { name: string } };

/** Whose ticket it is in the CRM. */
export function ClientLinkPanel({ ticket, onDone }: ClientLinkPanelProps) {
  const { id, crm, client, can } = ticket;
  const toast = useToast();
  /** New after each change, which empties the search. */
  const [round, setRound] = useState(0);
  // The key holds the ticket and the member, so attempts to add a client don't mix between tickets
  // or between people on one device.
  const attempts = keptAttempts(`new-client.${id}.${useMe().me.membership?.id ?? ''}`);
  const linking = useMutation({
    // Only adding a client goes through `sendOnce` with the kept attempts, as a repeated request
    // could otherwise add the same client twice. Linking and unlinking call `changeClient`
    // directly.
    mutationFn: (change: Change) =>
      'create' in change
        ? sendOnce(attempts, change.create, (create) => changeClient(id, { create }))
        : changeClient(id, change),
    onSuccess: async (changed) => {
      // Whoever unlinks a client that they had added keeps them in the CRM.
      attempts.set(NO_ATTEMPTS);
      // React Query keeps the mutation pending until this callback has finished, so the controls
      // stay blocked while `onDone` works. Only then does the new round give the search a new key
      // and mount it afresh.
      await onDone(changed);
      setRound((last) => last + 1);
      const name = changed.client?.name;
      toast(name ? translate('Linked to {name}', { name }) : translate('Unlinked'));
    },
  });
  // Stands below the hooks, which have to run on each render. An unreachable CRM does not end
  // here: the panel stays and shows a warning.
  if (crm === 'not_connected') return null;
  const link = (change: Change) => linking.mutate(change);
  const isBusy = linking.isPending;
  // Puts the busy look on Unlink only while unlinking: `{ clientId: null }` gives true, while `{
  // clientId: 'c1' }` and `{ create: … }` give false. The key is checked first because `create`
  // has no `clientId`.
  const unlinks = isBusy && 'clientId' in linking.variables && linking.variables.clientId === null;
  return (
    <section tabIndex={-1} className={style.panel} aria-label={translate('Client')}>
      <h2>{translate('Client in Halvo CRM')}</h2>
      <ErrorNotice error={linking.error} />
      {crm === 'unreachable' && (
        <Notice kind="warn">{translate('Halvo CRM did not answer just now.')}</Notice>
      )}
      {client && (
        <div className={style.client}>
          <Avatar name={client.name} seed={client.id} size={36} />
          <b>
            <bdi>{client.name}</bdi>
          </b>
          {client.url && (
            <CrmLinkTo href={client.url} className={buttonLook({ variant: 'secondary', size: 'sm' })}>
              {translate('Open in Halvo CRM')}
            </CrmLinkTo>
          )}
          {can.discuss && (
            <Button
              variant="ghost"
              size="sm"
              busy={unlinks}
              disabled={isBusy}
              onClick={() => link({ clientId: null })}
            >
              {translate('Unlink')}
            </Button>
          )}
        </div>
      )}
      {!client && can.discuss && (
        <>
          <Suggestions ticket={ticket} busy={isBusy} onPick={(clientId) => link({ clientId })} />
          <CrmClientSearch
            key={`search ${round}`}
            busy={isBusy}
            onPick={({ id: clientId }) => link({ clientId })}
          />
          {ticket.customer?.email && (
            <AddClient
              key={`add ${ticket.customer.name}`}
              name={ticket.customer.name ?? ''}
              email={ticket.customer.email}
              busy={isBusy && 'create' in linking.variables}
              onAdd={(newName) => link({ create: { name: newName } })}
            />
          )}
        </>
      )}
      {!client && !can.discuss && <p>{translate('Not linked to a client.')}</p>}
    </section>
  );
}

type SuggestionsProps = { ticket: Ticket; busy: boolean; onPick: (clientId: string) => void };

function Suggestions({ ticket: { suggestions, customer }, busy, onPick }: SuggestionsProps) {
  // Without suggestions the line with the customer's address would introduce an empty list.
  if (suggestions.length === 0) return null;
  return (
    <div className={style.suggestions}>
      <p>
        <bdi>{customer?.email}</bdi> {translate('belongs to:')}
      </p>
      {suggestions.map(({ id, name }) => (
        <Button key={id} variant="secondary" size="sm" block disabled={busy} onClick={() => onPick(id)}>
          {translate('This is {name}', { name })}
        </Button>
      ))}
    </div>
  );
}

/**
 * Limits the name both at the start and while typing. The field's `maxLength` only restrains what
 * a person types, so a longer customer name has to be cut before it is put in.
 */
const NAME_LENGTH = 160;

/**
 * `email` only appears in the hint; `onAdd` passes on the name alone.
 */
type AddClientProps = {
  name: string;
  email: string;
  busy: boolean;
  onAdd: (name: string) => void;
};

function AddClient({ name: customer, email, busy, onAdd }: AddClientProps) {
  // The customer's name is read only when the form mounts. The parent uses that name in the key,
  // so a changed name starts a new form and drops what was typed.
  const [name, setName] = useState(customer.slice(0, NAME_LENGTH));
  return (
    <form
      className={style.add}
      noValidate
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // " Ann " is sent as "Ann", and a name of spaces alone is not sent. The check of `busy`
        // keeps a second submit from starting while the first runs.
        if (name.trim() !== '' && !busy) onAdd(name.trim());
      }}
    >
      <TextField
        label={translate('Or add them to Halvo CRM')}
        hint={translate('As a new client with {email}.', { email })}
        dir="auto"
        autoComplete="off"
        maxLength={NAME_LENGTH}
        value={name}
        onChange={({ target }) => setName(target.value)}
      />
      <Button type="submit" variant="secondary" size="sm" busy={busy} disabled={name.trim() === ''}>
        {translate('Add client')}
      </Button>
    </form>
  );
}
