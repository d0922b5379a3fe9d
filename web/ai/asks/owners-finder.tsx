/*
 * Looks up, on request, which colleagues answered the senders of the given tickets before, and
 * lets the person give the tickets to one of them. Until an answer is there it shows a button;
 * afterwards the list of people takes its place for as long as the component stays mounted. It
 * changes no ticket itself: a click passes the person to `onGive`, and the caller makes the
 * assignment step from it.
 */
import { useMutation } from '@tanstack/react-query';
import { Sparkles } from 'lucide-react';
import type { OwnerSuggestion } from '#shared/records/qimo-asks.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, PlainButton } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './ask.module.css';
import { askTicketCount } from './phrases.ts';
import { findOwners } from './queries.ts';

type AskOwnersFinderProps = {
  ids: readonly string[];
  onGive: (person: OwnerSuggestion['person']) => void;
};

/** Who answered the senders of these tickets before. Made afresh whenever other tickets are ticked. */
export function AskOwnersFinder({ ids, onGive }: AskOwnersFinderProps) {
  // A mutation rather than a query, so that nothing is fetched until the button is clicked. At
  // most the first 200 ids are sent. After an error `data` is still empty, so the button stays for
  // another try.
  const { data, error, isPending, mutate } = useMutation({ mutationFn: () => findOwners(ids.slice(0, 200)) });
  if (!data) {
    return (
      <div className={style.panel}>
        <PlainButton
          className={classes(text.link, style.talk)}
          disabled={ids.length === 0 || isPending}
          onClick={() => mutate()}
        >
          <Sparkles />
          {isPending
            ? translate('Looking at who answered them before…')
            : translate('Who should take these?')}
        </PlainButton>
        <ErrorNotice error={error} />
      </div>
    );
  }
  const { people } = data;
  // An empty answer is a result too: it gets its own sentence, and the button doesn't return.
  if (people.length === 0) {
    return <p>{translate('Nobody on the team has answered these senders in the last year.')}</p>;
  }
  const label = translate('Who answered these senders before');
  return (
    <div role="group" aria-label={label} className={style.panel}>
      <p className={style.title}>{label}</p>
      <ul className={style.owners}>
        {people.map((one) => (
          <li key={one.person.membershipId}>
            <p>
              <b dir="auto">{one.person.name}</b> {answeredText(one, ids.length)}
              <span className={text.muted}>
                {' · '}
                {openText(one)}
              </span>
            </p>
            <Button variant="secondary" size="sm" onClick={() => onGive(one.person)}>
              {translate('Give to {name}', { name: one.person.name.split(' ')[0] ?? '' })}
            </Button>
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * `asked` is the number of tickets given to the finder. With 5 given, a person whose `tickets` is
 * 5 is said to have answered "these senders"; at 3 the text names the senders of that smaller
 * number instead.
 */
const answeredText = ({ handled, tickets }: OwnerSuggestion, asked: number) =>
  translate('answered {handled} earlier {emails} from {senders}', {
    handled,
    emails: handled === 1 ? translate('email') : translate('emails'),
    senders:
      tickets === asked
        ? translate('these senders')
        : translate('the senders of {what}', { what: askTicketCount(tickets) }),
  });

/**
 * The verb follows the number: 1 takes "needs", while 0 and 2 take "need".
 */
const openText = ({ openTickets: open }: OwnerSuggestion) =>
  translate('{open} {verb} a reply with them now', {
    open,
    verb: open === 1 ? translate('needs') : translate('need'),
  });
