/** What each kind of card shows between its title and its buttons: all that will happen. */
import { CircleCheck, TriangleAlert } from 'lucide-react';
import { Fragment, type ReactNode } from 'react';
import type { ActionCard, ActionCards } from '#shared/records/sibbo.ts';
import type { ActionKind } from '#shared/rules/sibbo-actions.ts';
import { type AfterSending, PRIORITY_LABELS, type TicketStatus } from '#shared/vocabulary/tickets.ts';
import { type Word, wordKey } from '#shared/words.ts';
import {
  atNoon,
  moneyText,
  quantityText,
  shortDateTime,
  shortDayText,
  shortTimeText,
  wholeDayText,
} from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { translate, withDots } from '#web/foundation/words.ts';
import style from './actions.module.css';

/**
 * Ties each body to the card of its own kind, so a body can only read fields which that kind has.
 */
type Body<Kind extends ActionKind> = (card: ActionCards[Kind]) => ReactNode;

/** Words that somebody wrote, as they will be sent or kept. */
const Written = ({ children }: { children: string }) => (
  <p className={style.written} dir="auto">
    {children}
  </p>
);

/**
 * A list of names and values that leaves out what is empty, so callers can pass optional values
 * without checking them first.
 */
const Facts = ({
  facts,
}: {
  /**
   * The name also serves as the React key, so it must be unique within one list.
   */
  facts: readonly (readonly [name: string, value: string | null | undefined])[];
}) => {
  // Drops null, undefined and empty text alike. An email without an invoice thus shows no
  // "Invoice" row, and if nothing is left the whole list is gone, not just its rows.
  const known = facts.filter(([, value]) => value);
  return (
    known.length > 0 && (
      <dl className={style.facts}>
        {known.map(([name, value]) => (
          <Fragment key={name}>
            <dt>{name}</dt>
            <dd dir="auto">{value}</dd>
          </Fragment>
        ))}
      </dl>
    )
  );
};

/**
 * Says what becomes of the ticket once a reply is sent, for both reply kinds. The record has to
 * name each AfterSending value, so a new one fails the type check until it has words here.
 * Translation happens when the card is drawn.
 */
const AFTERWARDS: Record<AfterSending, Word> = {
  waiting: wordKey('Then the ticket waits for the customer.'),
  done: wordKey('Then the ticket is done.'),
  needs_reply: wordKey('The ticket still needs a reply then.'),
};

/**
 * One body for each kind, looked up by ActionCardBody. Entries are optional: a kind without one
 * shows nothing between title and buttons. Changes of tickets are handled apart, since they need
 * the picker and the person's id, which these functions don't get. Day counts are compared with
 * null, so a 0 is still shown, as "Due in 0 days". The email of an invoice appears only if it is
 * to be sent and has a message.
 */
const bodies: { [Kind in ActionKind]?: Body<Kind> } = {
  'ticket.reply': ({ ticket, to, body, then, isDraft }) => (
    <>
      <Facts
        facts={[
          [translate('To'), to],
          // One customer may have several.
          [translate('Ticket'), `#${ticket.number} ${ticket.subject}`],
        ]}
      />
      {isDraft && <p className={style.small}>{translate('The draft that waits on the ticket.')}</p>}
      <Written>{body}</Written>
      <p className={style.small}>{translate(AFTERWARDS[then])}</p>
    </>
  ),
  'email.new': ({ to, from, subject, body, invoice }) => (
    <>
      <Facts
        facts={[
          [translate('To'), to],
          [translate('From'), from],
          [translate('Subject'), subject],
          [translate('Invoice'), invoice?.number],
        ]}
      />
      <Written>{body}</Written>
    </>
  ),
  'ticket.reminder': ({ at, ticket }) => (
    <>
      <p dir="auto">{ticket.subject}</p>
      <p>{shortDateTime(at)}</p>
    </>
  ),
  'crm.task': ({ title, dueOn, client, notes }) => (
    <>
      <Written>{title}</Written>
      {dueOn && <p>{translate('Due {date}', { date: shortDayText(atNoon(dueOn)) })}</p>}
      {client && <p dir="auto">{client.name}</p>}
      {notes && <Written>{notes}</Written>}
    </>
  ),
  'crm.note': ({ body }) => <Written>{body}</Written>,
  'crm.appointment': ({ title, start, minutes, client, video, clash, reply }) => (
    <>
      {clash && (
        <p className={style.warning}>
          <TriangleAlert />
          {translate('You have {title} at {time}', { title: clash.title, time: shortTimeText(clash.start) })}
        </p>
      )}
      <p>
        {withDots([
          title,
          shortDateTime(start),
          translate('{m} min', { m: minutes }),
          client?.name,
          video && translate('video link'),
        ])}
      </p>
      {reply && (
        <>
          <h4>{translate('Reply to {name}', { name: reply.toName ?? translate('the customer') })}</h4>
          <Facts
            facts={[
              [translate('To'), reply.to],
              [translate('Ticket'), `#${reply.ticket.number} ${reply.ticket.subject}`],
            ]}
          />
          <Written>{reply.body}</Written>
        </>
      )}
    </>
  ),
  'crm.invoice': ({ lines, totals, dueDays, notes, send, message, client }) => (
    <>
      <InvoiceTable lines={lines} totals={totals} />
      {notes && <Written>{notes}</Written>}
      {dueDays !== null && (
        <p>{dueDays === 1 ? translate('Due in 1 day') : translate('Due in {n} days', { n: dueDays })}</p>
      )}
      {send && message && (
        <>
          <h4>{translate('Email to {name}', { name: client.name })}</h4>
          <Written>{message}</Written>
        </>
      )}
    </>
  ),
  'crm.quote': ({ lines, totals, validDays: n, notes }) => (
    <>
      <InvoiceTable lines={lines} totals={totals} />
      {notes && <Written>{notes}</Written>}
      {n !== null && <p>{n === 1 ? translate('Valid for 1 day') : translate('Valid for {n} days', { n })}</p>}
    </>
  ),
  'crm.client': ({ clientKind, from }) => (
    <>
      <p>{clientKind === 'business' ? translate('A business') : translate('A person')}</p>
      <Facts
        facts={[
          [translate('Email'), from?.email],
          [translate('Ticket'), from && `#${from.number}`],
        ]}
      />
    </>
  ),
  'board.from_meeting': () => (
    <p className={style.small}>
      {translate("From your meeting's approved summary. Only you see the board until you approve it.")}
    </p>
  ),
  'board.make': ({ parts }) => (
    <>
      <ul className={style.parts}>
        {parts.map((part, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- they never change places
          <li key={place} dir="auto">
            <b>{part.heading}</b> <span className={text.muted}>{boardPartText(part)}</span>
          </li>
        ))}
      </ul>
      <p className={style.small}>
        {translate(
          'Columns on one page. Only you see the board until you share it. Tick a task or ticket on the board to mark it done.',
        )}
      </p>
    </>
  ),
  'file.send': ({ to, from, subject, body }) => (
    <>
      <Facts
        facts={[
          [translate('To'), to],
          [translate('From'), from],
          [translate('Subject'), subject],
        ]}
      />
      <Written>{body}</Written>
    </>
  ),
  'file.reply': ({ ticket, to, body, then }) => (
    <>
      <Facts
        facts={[
          [translate('To'), to],
          [translate('Ticket'), `#${ticket.number} ${ticket.subject}`],
        ]}
      />
      <Written>{body}</Written>
      <p className={style.small}>{translate(AFTERWARDS[then])}</p>
    </>
  ),
  'memory.save': ({ text: kept, memoryKind }) => (
    <>
      <Written>{kept}</Written>
      {memoryKind === 'issue' && (
        <p className={style.small}>{translate('An open issue, until you mark it sorted')}</p>
      )}
    </>
  ),
  'memory.sorted': ({ text: kept }) => kept && <Written>{kept}</Written>,
  'team.nickname': ({ nickname, current }) =>
    nickname && current && <p>{translate('Now: {nickname}', { nickname: current })}</p>,
  'crm.contact': ({ phone, email }) => (
    <Facts
      facts={[
        [translate('Phone'), phone],
        [translate('Email'), email],
      ]}
    />
  ),
};

type ActionCardBodyProps = {
  card: ActionCard;
  /**
   * Undefined when there is no membership; an assignee is then named rather than called "you".
   */
  meId: string | undefined;
  /** The tickets that the person leaves as they are. */
  out: ReadonlySet<string>;
  /**
   * Called both for unticking and for ticking again; whoever holds the set has to work out which.
   */
  onToggle: (ticketId: string) => void;
};

/**
 * Keeps no state of its own: the set of left-out tickets comes from the caller and goes down to
 * the picker. Both it and onToggle matter only for a change of more than one ticket.
 */
export function ActionCardBody({ card, meId, out, onToggle }: ActionCardBodyProps) {
  if (card.kind !== 'ticket.update') {
    // The cast is needed because TypeScript can't see that the function found under card.kind
    // takes this very card. Looking it up by the card's own kind is what makes it hold, so don't
    // pass another card to it.
    const body = bodies[card.kind] as Body<ActionKind> | undefined;
    return body?.(card);
  }
  // One ticket shows its subject, several show the picker, and the line with the change stands in
  // both cases.
  const { tickets, set } = card;
  const [first] = tickets;
  return (
    <>
      {tickets.length === 1 && <p dir="auto">{first?.subject}</p>}
      <p>{actionDetailLine(set, meId)}</p>
      {tickets.length > 1 && <TicketPicker {...{ tickets, out, onToggle }} />}
    </>
  );
}

/**
 * A field that is absent stays as it is on the ticket, while null for category or assignee means
 * it is emptied. Code that reads this must keep the two apart.
 */
type TicketChange = ActionCards['ticket.update']['set'];

/**
 * Worded as what will happen to the ticket, so "done" reads longer here than on the badge in a
 * plan.
 */
const STATUS_WORDS: Record<TicketStatus, Word> = {
  done: wordKey('Mark done, no reply needed'),
  spam: wordKey('Spam'),
  waiting: wordKey('Waiting'),
  needs_reply: wordKey('Needs reply'),
};

/** All that becomes of a ticket, in one line. */
export function actionDetailLine(
  { priority, category, assignee, status }: TicketChange,
  meId: string | undefined,
): string {
  // The order here is the order on screen. Null and undefined differ: a category of null gives "No
  // category", an absent one gives no words. So a high priority with an assignee of null yields
  // the priority's label and "Nobody on it". The assignee takes two entries, of which at most one
  // has words.
  return withDots([
    priority && translate(PRIORITY_LABELS[priority]),
    category === null ? translate('No category') : category?.name,
    assignee === null && translate('Nobody on it'),
    assignee &&
      (assignee.membershipId === meId
        ? translate('to you')
        : translate('to {name}', { name: assignee.name })),
    status && translate(STATUS_WORDS[status]),
  ]);
}

type TicketPickerProps = Pick<ActionCardBodyProps, 'out' | 'onToggle'> &
  Pick<ActionCards['ticket.update'], 'tickets'>;

/**
 * Ticks are the reverse of the set: with an empty set each box is ticked, and unticking one asks
 * the caller to put its id in. The boxes are controlled, so they move only when the caller hands
 * down a changed set. The mark on the label is undefined for tickets that stay in, which keeps the
 * attribute off altogether.
 */
const TicketPicker = ({ tickets, out, onToggle }: TicketPickerProps) => (
  <>
    <p className={style.small}>
      {translate('Untick any you want to leave alone. Nothing changes until you press the button below.')}
    </p>
    <ul className={style.picker}>
      {tickets.map(({ id, number, subject }) => (
        <li key={id}>
          <label data-out={out.has(id) || undefined}>
            <input type="checkbox" checked={!out.has(id)} onChange={() => onToggle(id)} />
            <span dir="auto">
              #{number} {subject}
            </span>
          </label>
        </li>
      ))}
    </ul>
  </>
);

/**
 * Describes where a part of the board gets its content; only a list shows its actual items. The
 * checks narrow the type step by step, so the code after the last one deals with tickets alone.
 */
function boardPartText(part: ActionCards['board.make']['parts'][number]): string {
  if (part.kind === 'list') return withDots(part.items);
  if (part.kind === 'tasks') return translate('Your open tasks');
  if (part.kind === 'calendar') {
    return part.day
      ? translate('Your calendar on {day}', { day: wholeDayText(atNoon(part.day)) })
      : translate('Your calendar today');
  }
  // A count wins over words: a count of 3 gives "3 tickets" even if words are set, and 0 still
  // counts as a number. Without a count, the words "refund" give a line about "refund", and with
  // neither it is the tickets that need a reply.
  const { count: n, words } = part;
  if (n !== null) return n === 1 ? translate('1 ticket') : translate('{n} tickets', { n });
  return words ? translate('Tickets about "{words}"', { words }) : translate('Tickets that need a reply');
}

/**
 * Shared by invoices and quotes. With totals it has three columns and a foot with the sums;
 * without them each line is one cell with quantity and description, no price is shown, and the
 * sentence below says that the sums are still to come.
 */
function InvoiceTable({ lines, totals }: Pick<ActionCards['crm.invoice'], 'lines' | 'totals'>) {
  // Takes amounts in minor units. It is called only where totals exist, so the fallback for the
  // currency just satisfies the types.
  const amount = (minor: number) => moneyText(minor, totals?.currency ?? '');
  // The label spans two columns so that the sum stands under the line amounts. The total is
  // written out separately because its label is a row header.
  const sum = (label: string, minor: number) => (
    <tr key={label}>
      <td colSpan={2}>{label}</td>
      <td>{amount(minor)}</td>
    </tr>
  );
  // Line amounts are rounded to whole minor units, as quantities may be fractions: 1.5 × 333 is
  // 499.5 and shows as 500. Subtotal, taxes and total are taken from totals as given and never
  // added up from these rounded lines.
  return (
    <>
      <table className={style.invoice}>
        <tbody>
          {lines.map(({ description, quantity, unitPriceMinor }, place) => (
            // oxlint-disable-next-line react/no-array-index-key -- they never change places
            <tr key={place}>
              {totals ? (
                <>
                  <td dir="auto">{description}</td>
                  <td>
                    {quantityText(quantity)} × {amount(unitPriceMinor)}
                  </td>
                  <td>{amount(Math.round(quantity * unitPriceMinor))}</td>
                </>
              ) : (
                <td dir="auto">
                  {quantityText(quantity)} × {description}
                </td>
              )}
            </tr>
          ))}
        </tbody>
        {totals && (
          <tfoot>
            {sum(translate('Subtotal'), totals.subtotalMinor)}
            {totals.taxes.map(({ label, amountMinor }) => sum(label, amountMinor))}
            <tr>
              <th scope="row" colSpan={2}>
                {translate('Total')}
              </th>
              <td>{amount(totals.totalMinor)}</td>
            </tr>
          </tfoot>
        )}
      </table>
      <p className={style.small}>
        {totals && <CircleCheck />}
        {totals
          ? translate('Every total worked out by Halvo CRM')
          : translate('Halvo CRM will work out the totals.')}
      </p>
    </>
  );
}
