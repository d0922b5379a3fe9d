/*
 * Shows what a client look-up came to in one of three ways: a full card when the data settles on
 * one client, names to pick from when there are matches instead, and nothing when there is
 * neither. Pressing a name asks the chat about that client and hands over its id along with the
 * words, so two clients with the same name stay apart. The full card goes from figures to
 * memories, next appointment and notes, and its inbox link calls onLeave as it is followed.
 */
import { Link } from 'react-router';
import type { LookupData } from '#shared/rules/sibbo-lookups.ts';
import { inEnglish, wordKey } from '#shared/words.ts';
import { atNoon, dayWithoutYear, shortDateTime } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { buttonLook } from '#web/foundation/ui/button.tsx';
import { translate, withDots } from '#web/foundation/words.ts';
import { clientTypeLabel } from '../actions/words.ts';
import { ownWords } from '../own-words.ts';
import type { CardProps } from './card-props.ts';
import { Figures, LookupChip, LookupChips, LookupFrame } from './frame.tsx';
import style from './lookups.module.css';

const MOST_MEMORIES = 3;

/** One client, or those who may be meant. */
export function ClientCard({ card: { data }, busy, onAsk, onLeave }: CardProps<'crm.client'>) {
  const { client, matches } = data;
  // A settled client wins: matches is not looked at once client is there.
  if (client) return <OneClient client={client} onLeave={onLeave} />;
  if (matches.length === 0) return null;
  // The empty list has to return before this, since every() is true for it. Two 'close' matches
  // give “Did you mean…?”; a single match of another kind among them turns the question into
  // “Which one?”.
  const isGuessed = matches.every(({ match }) => match === 'close');
  const question = isGuessed ? translate('Did you mean…?') : translate('Which one?');
  return (
    <LookupFrame title={question}>
      <LookupChips label={question}>
        {matches.map(({ id, name }) => (
          <LookupChip
            key={id}
            disabled={busy}
            onClick={() => onAsk(ownWords(wordKey('Tell me about {name}'), { name }), { kind: 'client', id })}
          >
            {name}
          </LookupChip>
        ))}
      </LookupChips>
    </LookupFrame>
  );
}

type Client = NonNullable<LookupData<'crm.client'>['client']>;

function OneClient({ client, onLeave }: { client: Client; onLeave: () => void }) {
  const { id, name, since, openTickets, openTasks, lastContactDays, nextAppointment, notes, type } = client;
  // memories may be missing, and the empty list then hides the whole block. Of five memories the
  // first three show, in the order given; notes have no such limit.
  const memories = client.memories?.slice(0, MOST_MEMORIES) ?? [];
  // The year is cut from the text itself, so no time zone can shift it, but since has to start
  // with four digits of year.
  const year = translate('Client since {year}', { year: since.slice(0, 4) });
  return (
    <LookupFrame title={name} tag={inEnglish('Halvo CRM')}>
      <Figures>
        <li>
          {openTickets === 1 ? translate('1 open ticket') : translate('{n} open tickets', { n: openTickets })}
        </li>
        <li>{openTasks === 1 ? translate('1 open task') : translate('{n} open tasks', { n: openTasks })}</li>
        <li>
          {contactText(lastContactDays)} {translate('last contact')}
        </li>
      </Figures>
      <p className={text.muted}>{withDots([year, type && translate(clientTypeLabel[type])])}</p>
      {memories.length > 0 && (
        <ul aria-label={translate('What Sibbo remembers')} className={style.facts}>
          {memories.map((memory) => (
            <li key={memory.id}>
              <small>{memory.open ? translate('Open') : dayWithoutYear(atNoon(memory.on))}</small>
              <span dir="auto">{memory.text}</span>
            </li>
          ))}
        </ul>
      )}
      {nextAppointment && (
        <p dir="auto">
          {translate('Next: {title}, {when}', {
            title: nextAppointment.title,
            when: shortDateTime(nextAppointment.at),
          })}
        </p>
      )}
      {notes.length > 0 && (
        <ul aria-label={translate('Notes')} className={style.facts}>
          {notes.map(({ on, text: words }, place) => (
            // oxlint-disable-next-line react/no-array-index-key -- the same words may stand there twice
            <li key={place}>
              <small>{dayWithoutYear(atNoon(on))}</small>
              <span dir="auto">{words}</span>
            </li>
          ))}
        </ul>
      )}
      <Link
        to={`/app/inbox?client=${encodeURIComponent(id)}`}
        className={buttonLook({ variant: 'secondary', size: 'sm' })}
        onClick={onLeave}
      >
        {translate('See tickets')}
      </Link>
    </LookupFrame>
  );
}

/**
 * null and 0 must stay apart: null gives a dash, 0 gives “today”, and 3 gives “3 d”.
 */
function contactText(days: number | null): string {
  if (days === null) return '—';
  return days === 0 ? translate('today') : translate('{n} d', { n: days });
}
