/*
 * Draws one ticket of a pick list: its checkbox, the reason it is there, a choice of person in the
 * kinds with owners, and details that unfold. It keeps no state of its own. Ticks, the chosen
 * person and which row is open come in as props, and each change goes back up through a callback,
 * so the list stays the one place that knows them. The kind decides both the wording and whether
 * people can be chosen.
 */
import { ChevronDown, ExternalLink } from 'lucide-react';
import { useId } from 'react';
import { Link } from 'react-router';
import type { NamedPerson } from '#shared/records/people.ts';
import type { ReviewItem } from '#shared/records/qimo-reviews.ts';
import { TopClientBadge } from '#web/crm/public/top-client-badge.tsx';
import { Ago } from '#web/foundation/ago.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { customerLabel } from '#web/tickets/public/customer-label.ts';
import { hasOwners, type PickKind } from './pick-words.ts';
import style from './review.module.css';

/**
 * The full set of props for a row. The two parts below take their own props from it by name, so a
 * type changed here changes for them too.
 */
type ReviewItemRowProps = {
  item: ReviewItem;
  kind: PickKind;
  people: readonly NamedPerson[];
  isTicked: boolean;
  onTick: (isTicked: boolean) => void;
  /**
   * The list holds a single open id, so opening one row closes the one that was open.
   */
  isOpen: boolean;
  onToggle: () => void;
  /** Who gets it; empty for nobody. */
  person: string;
  /**
   * Gets the value of the chosen option, which is an empty string when the blank one is chosen.
   */
  onChoose: (membershipId: string) => void;
  isDismissing: boolean;
  onDismiss: () => void;
};

/**
 * What is named here is also needed for the choice of person. The remaining props stay together in
 * row and are passed on to the details whole.
 */
export function ReviewItemRow({ item, kind, people, person, onChoose, ...row }: ReviewItemRowProps) {
  const { ticket, reason, uncertain } = item;
  // Ties the checkbox to the paragraph with the reason, so a screen reader gives the reason along
  // with the label. It has to differ from row to row, as many rows stand on one page.
  const id = useId();
  return (
    <li className={style.pick}>
      <div className={style.head}>
        <label>
          <input
            type="checkbox"
            checked={row.isTicked}
            aria-describedby={id}
            onChange={({ currentTarget }) => row.onTick(currentTarget.checked)}
          />
          <span>
            <b>
              <bdi>{ticket.subject}</bdi>
            </b>{' '}
            <small className={style.number}>#{ticket.number}</small> {ticket.topClient && <TopClientBadge />}
          </span>
          <small>
            <bdi>{customerLabel(ticket)}</bdi> · <Ago time={ticket.lastMessageAt} />
            {uncertain && (
              <>
                {' · '}
                <span className={style.check}>{translate('Check this one')}</span>
              </>
            )}
          </small>
        </label>
        <button type="button" aria-expanded={row.isOpen} className={style.why} onClick={row.onToggle}>
          {translate('Why')}
          <ChevronDown />
        </button>
      </div>
      <p id={id} className={style.reason}>
        <bdi>{translateSaid(reason)}</bdi>
      </p>
      {hasOwners(kind) && <OwnerChoice {...{ item, kind, people, person, onChoose }} />}
      {row.isOpen && <Details item={item} kind={kind} {...row} />}
    </li>
  );
}

type OwnerChoiceProps = Pick<ReviewItemRowProps, 'item' | 'kind' | 'people' | 'person' | 'onChoose'>;

/**
 * Offers those who answered this sender before, with their numbers, and then the other people. The
 * select is controlled, so an empty person needs the blank option to match. In the owners kind
 * that option goes once somebody is chosen, and the choice can then only be changed. In
 * owners_unclear it stays, so a ticket can be set back to nobody.
 */
function OwnerChoice({ item: { candidates }, kind, people, person, onChoose }: OwnerChoiceProps) {
  // Candidates are taken out, so that nobody is offered twice with the same value. With people A,
  // B and C and B as candidate, the second group holds A and C. The match is by membership id, as
  // two people can share a name. If nobody is left over, the second group is not drawn.
  const others = people.filter(
    ({ membershipId }) => !candidates.some((candidate) => candidate.person.membershipId === membershipId),
  );
  return (
    <div className={style.owner}>
      <Select
        label={kind === 'owners' ? translate('Give to') : translate('Choose')}
        value={person}
        onChange={({ currentTarget }) => onChoose(currentTarget.value)}
      >
        {/* Also for what came while the list was open: nobody is chosen there yet. */}
        {(kind === 'owners_unclear' || person === '') && (
          <option value="">{translate('Choose someone…')}</option>
        )}
        <optgroup label={translate('Answered this sender before')}>
          {candidates.map(({ person: { membershipId, name }, handled, openTickets }) => (
            <option key={membershipId} value={membershipId}>
              {translate('{name} ({handled} before, {open} open now)', { name, handled, open: openTickets })}
            </option>
          ))}
        </optgroup>
        {others.length > 0 && (
          <optgroup label={translate('Everyone else')}>
            {others.map(({ membershipId, name }) => (
              <option key={membershipId} value={membershipId}>
                {name}
              </option>
            ))}
          </optgroup>
        )}
      </Select>
    </div>
  );
}

type DetailsProps = Pick<ReviewItemRowProps, 'item' | 'kind' | 'isDismissing' | 'onDismiss'>;

/**
 * Shows why the ticket was put forward. A quote comes before the preview, and with neither there
 * is no text at all. Earlier tickets follow as evidence, under a heading that depends on the kind.
 * The last button says no to the suggestion for this ticket alone and leaves the ticks of other
 * rows as they are.
 */
function Details({ item: { ticket, quote, evidence }, kind, isDismissing, onDismiss }: DetailsProps) {
  return (
    <div className={style.details}>
      {quote ? (
        <blockquote dir="auto">{translate('“{text}”', { text: quote })}</blockquote>
      ) : (
        ticket.preview && <p dir="auto">{ticket.preview}</p>
      )}
      {evidence.length > 0 && (
        <div>
          <h4>{kind === 'spam' ? translate('Marked as spam before') : translate('Answered before')}</h4>
          <ul>
            {evidence.map(({ id, number, subject, at, assignee }) => (
              <li key={id}>
                <Link to={`/app/tickets/${id}`} className={text.link}>
                  #{number} <bdi>{subject}</bdi>
                </Link>{' '}
                <small>
                  <Ago time={at} />
                  {assignee && (
                    <>
                      {' · '}
                      <bdi>{assignee.name}</bdi>
                    </>
                  )}
                </small>
              </li>
            ))}
          </ul>
        </div>
      )}
      <div className={style.buttons}>
        <Link to={`/app/tickets/${ticket.id}`} className={classes(text.link, style.out)}>
          <ExternalLink className="icon-flip" />
          {translate('Open the ticket')}
        </Link>
        <Button size="sm" variant="ghost" busy={isDismissing} onClick={onDismiss}>
          {kind === 'spam' ? translate('This is legitimate') : translate('Not this one')}
        </Button>
      </div>
    </div>
  );
}
