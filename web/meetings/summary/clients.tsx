/*
 * Lists the clients of a meeting that carry a CRM id and lets the reader correct a match in place.
 * One row at a time can open a panel, which offers three answers: a client found by search, a
 * typed spelling, or no client at all. Each answer becomes one ClientChoice and goes up through
 * onChange with the client's position in the full list, after which the panel closes. Nothing is
 * saved here; the caller does that and reports it back through busy.
 */
import { useQuery } from '@tanstack/react-query';
import { Building2, Search } from 'lucide-react';
import { type FormEvent, type ReactNode, useId, useState } from 'react';
import type { ClientMention, ClientSearchResult } from '#shared/records/meetings.ts';
import { sameWord } from '#shared/texts/whole-words.ts';
import { CUSTOM_WORD_LIMITS } from '#shared/vocabulary/dictation.ts';
import { MEETING_LIMITS } from '#shared/vocabulary/meetings.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { CrmLinkTo } from '#web/crm/public/crm-link-to.tsx';
import text from '#web/foundation/look/text.module.css';
import { useCrmLink } from '#web/foundation/queries.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { meetingClientsQuery } from '../queries.ts';
import { CountedTitle } from './lists.tsx';
import type { ClientChoice } from './name-fixes.ts';
import style from './summary.module.css';

type MentionedClientsProps = {
  clients: readonly ClientMention[];
  /**
   * When false, the change buttons and an open panel are left out altogether, not just disabled.
   */
  canChange: boolean;
  /**
   * Blocks the answers that would send a change; searching and Cancel stay usable meanwhile.
   */
  busy: boolean;
  /**
   * The index is the place in `clients`, not the place in the list as shown.
   */
  onChange: (index: number, choice: ClientChoice) => void;
  /** Leads to where the name came up. */
  see: (index: number, name: string) => ReactNode;
};

export function MentionedClients({ clients, canChange, busy, onChange, see }: MentionedClientsProps) {
  const id = useId();
  // Holds the index in `clients` of the row whose panel is open, so opening another row closes the
  // first. Null means that none is open.
  const [open, setOpen] = useState<number | null>(null);
  const { data: link } = useCrmLink();
  // Null while the link is still loading as well as when it is not connected; names are then plain
  // text instead of links.
  const crmUrl = link?.status === 'connected' ? link.crmUrl : null;
  // The index is noted before clients without an id are dropped. If the first of two clients has
  // no id, the second is shown first but keeps index 1, which is what onChange and `see` need.
  const known = clients.flatMap((client, index) => (client.clientId ? [{ ...client, index }] : []));
  // Must stay below the hooks, as React needs the same hooks to run on each render, with or
  // without known clients.
  if (known.length === 0) return null;
  return (
    <section>
      <CountedTitle id={id} n={known.length}>
        {translate('Clients mentioned')}
      </CountedTitle>
      <ul aria-labelledby={id} className={style.list}>
        {known.map(({ index, clientId, name, heard }) => (
          <li key={index}>
            <Building2 />
            <span dir="auto">
              {crmUrl ? (
                <CrmLinkTo href={clientUrl(crmUrl, clientId ?? '')} className={text.link}>
                  {name}
                </CrmLinkTo>
              ) : (
                name
              )}
              {heard && !sameWord(heard, name) && <small>{translate('Heard as “{heard}”', { heard })}</small>}
            </span>
            {see(index, name)}
            {canChange && (
              <Button
                size="sm"
                variant="ghost"
                aria-label={translate('Change {name}', { name })}
                aria-expanded={open === index}
                onClick={() => setOpen(open === index ? null : index)}
              >
                {translate('Change')}
              </Button>
            )}
            {canChange && open === index && (
              <ClientChangePanel
                name={name}
                busy={busy}
                onChange={(choice) => {
                  // The panel closes at once, without waiting to hear whether the change was
                  // saved. Its typed text goes with it, since that lives in the panel's own state.
                  onChange(index, choice);
                  setOpen(null);
                }}
                onDone={() => setOpen(null)}
              />
            )}
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * Slashes at the end of the base are cut, so a base ending in "//" and one ending in none give the
 * same link. Encoding the id keeps a slash or question mark in it from changing the path.
 */
const clientUrl = (crmUrl: string, clientId: string): string =>
  `${crmUrl.replace(/\/+$/, '')}/app/clients/${encodeURIComponent(clientId)}`;

type ClientChangePanelProps = {
  name: string;
  busy: boolean;
  /**
   * Takes null for "not a client", a null clientId with a name for a typed spelling, and both
   * values for a client picked from the search.
   */
  onChange: (choice: ClientChoice) => void;
  onDone: () => void;
};

/**
 * The type leaves out 'ok' and demands a text for each other state, so a state added to
 * ClientSearchResult fails to compile until it has one here. The texts are translated when shown,
 * not when the module loads.
 */
const searchProblems: Record<Exclude<ClientSearchResult['state'], 'ok'>, Word> = {
  not_connected: wordKey(
    'Halvo CRM is not connected here, so Sibbo cannot look clients up. You can still type the right spelling.',
  ),
  not_member: wordKey('You are not in Halvo CRM for this vavado yet. You can still type the right spelling.'),
  not_allowed: wordKey(
    'Your Halvo CRM role does not let you see clients. You can still type the right spelling.',
  ),
  unavailable: wordKey(
    'Halvo CRM is not answering just now. Try again in a moment, or type the right spelling.',
  ),
};

function ClientChangePanel({ name, busy, onChange, onDone }: ClientChangePanelProps) {
  // What stands in the search field. It is copied to `sought` only on submit, so that typing alone
  // does not change the query.
  const [typed, setTyped] = useState('');
  const [sought, setSought] = useState('');
  const [spelling, setSpelling] = useState('');
  const { data: answer, error, isFetching } = useQuery(meetingClientsQuery(sought));
  // Makes a submit handler for either form. Without preventDefault the browser would send the form
  // itself and load the page anew.
  const submit = (then: () => void) => (event: FormEvent) => {
    event.preventDefault();
    then();
  };
  return (
    <div role="group" aria-label={translate('Change {name}', { name })} className={style.panel}>
      <form className={style.lookUp} onSubmit={submit(() => typed.trim() && setSought(typed.trim()))}>
        <TextField
          autoFocus
          label={translate('Find a Halvo CRM client')}
          maxLength={MEETING_LIMITS.clientName}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
        <IconButton
          type="submit"
          label={translate('Search Halvo CRM')}
          icon={<Search />}
          disabled={typed.trim() === ''}
        />
      </form>
      {isFetching && <Loading label={translate('Searching Halvo CRM…')} />}
      {!isFetching && <ErrorNotice error={error} />}
      {!isFetching && answer && <Found answer={answer} busy={busy} onChoose={onChange} />}
      <form
        className={style.lookUp}
        onSubmit={submit(() => {
          // Repeats the conditions that disable the button, so a submit that comes another way
          // cannot send a blank name or a second change. The null clientId says that only the
          // spelling is known.
          if (spelling.trim() && !busy) onChange({ clientId: null, name: spelling.trim() });
        })}
      >
        <TextField
          label={translate('Or type the right spelling')}
          maxLength={CUSTOM_WORD_LIMITS.chars}
          value={spelling}
          onChange={({ target }) => setSpelling(target.value)}
        />
        <Button type="submit" variant="secondary" disabled={spelling.trim() === '' || busy}>
          {translate('Use this')}
        </Button>
      </form>
      <footer className={style.buttons}>
        <Button size="sm" variant="secondary" disabled={busy} onClick={() => onChange(null)}>
          {translate('Not a client')}
        </Button>
        <Button size="sm" variant="ghost" onClick={onDone}>
          {translate('Cancel')}
        </Button>
      </footer>
    </div>
  );
}

type FoundProps = {
  answer: ClientSearchResult;
  busy: boolean;
  onChoose: (choice: ClientChoice) => void;
};

function Found({ answer: { state, data }, busy, onChoose }: FoundProps) {
  // Once this has returned, `data` is known to be the list of an 'ok' answer.
  if (state !== 'ok') return <Notice kind="info">{translate(searchProblems[state])}</Notice>;
  // Has to come before the check for close matches: `every` is true for an empty list, which would
  // put "Did you mean…?" above nothing.
  if (data.length === 0) {
    return (
      <p role="status" className={text.soft}>
        {translate('No client found. Try other letters, or type the right spelling.')}
      </p>
    );
  }
  // One match of another kind is enough to turn the heading into "Which one?"; two close ones
  // alone ask "Did you mean…?".
  const areClose = data.every(({ match }) => match === 'close');
  return (
    <div role="status" className={style.found}>
      <h4>{areClose ? translate('Did you mean…?') : translate('Which one?')}</h4>
      {data.map(({ id, name }) => (
        <Button
          key={id}
          size="sm"
          variant="secondary"
          disabled={busy}
          onClick={() => onChoose({ clientId: id, name })}
        >
          <span dir="auto">{name}</span>
        </Button>
      ))}
    </div>
  );
}
