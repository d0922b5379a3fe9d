/*
 * Lists a ticket's origin as names and values: the sender, the answers given along with the
 * message, details from an app, the mailbox and the opening time. Rows without data are left out,
 * so the list varies from ticket to ticket. Small helpers lay out a row, isolate the text
 * direction and let long e-mail addresses break at a good place.
 */
import type { ReactNode } from 'react';
import type { ProductTicketInfo, Ticket } from '#shared/records/tickets.ts';
import { VISITOR_FACTS } from '#shared/vocabulary/live-chat.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { translate, withDots } from '#web/foundation/words.ts';
import style from './ticket-facts.module.css';

/** Where the ticket came from, and what came with it. */
export function TicketFacts({ ticket }: { ticket: Ticket }) {
  const { customer, answers, productTicket, mailbox, createdAt } = ticket;
  // Some mailboxes are named after their address. Case is ignored in the comparison, and the
  // address is then not printed a second time.
  const isNamedSo = mailbox?.address?.toLowerCase() === mailbox?.name.toLowerCase();
  // The opening time is the one row that does not depend on anything. An answer whose id is a key
  // of `VISITOR_FACTS` gets our translated name; others keep the label they came with. Yes and No
  // are written out because React renders nothing for a boolean.
  return (
    <dl className={style.facts}>
      {customer && (
        <Fact name={translate('From')}>
          {customer.name && <Line>{customer.name}</Line>}
          {customer.email && <Address email={customer.email} />}
        </Fact>
      )}
      {answers.map(({ id, label, value }) => (
        <Fact key={id} name={isFact(id) ? translate(VISITOR_FACTS[id]) : label}>
          {value === true && translate('Yes')}
          {value === false && translate('No')}
          {typeof value === 'string' && <Line>{value}</Line>}
        </Fact>
      ))}
      {productTicket && <ProductAppInfo info={productTicket} />}
      {mailbox && (
        <Fact name={translate('Mailbox')}>
          <Line>{mailbox.name}</Line>
          {mailbox.address && !isNamedSo && <Address email={mailbox.address} />}
        </Fact>
      )}
      <Fact name={translate('Opened')}>
        <time dateTime={createdAt}>{formatDateTime(createdAt)}</time>
      </Fact>
    </dl>
  );
}

/** Its name is ours. Those of the questions that the team asks are theirs. */
const isFact = (id: string): id is keyof typeof VISITOR_FACTS => Object.hasOwn(VISITOR_FACTS, id);

/**
 * The `div` keeps a name and its value together as one group, which HTML allows inside a `dl`.
 */
function Fact({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div>
      <dt>{name}</dt>
      <dd>{children}</dd>
    </div>
  );
}

/** Its words may run the other way; it still begins where the others do. */
const Line = ({ children }: { children: ReactNode }) => (
  <span>
    <bdi>{children}</bdi>
  </span>
);

/** A long one breaks before its provider. */
function Address({ email }: { email: string }) {
  // The last @ counts, because a quoted part before it may contain another. Without any @ this is
  // -1, and 'abc' is split into 'ab' and 'c': the break is in an odd place, but no letter is lost.
  const at = email.lastIndexOf('@');
  return (
    <Line>
      {email.slice(0, at)}
      <wbr />
      {email.slice(at)}
    </Line>
  );
}

/** What one of the maker's other apps told along with its customer's message. */
function ProductAppInfo({ info }: { info: ProductTicketInfo }) {
  // `screenshot` gets a row unless it was added. "Waiting" says that one may still come, and any
  // other state says that none was sent.
  const { kind, area, screen, app, contactEmail, contactEmailVerified, screenshot } = info;
  // Missing or empty parts are dropped first, so no separators stand around a gap. If none remain,
  // the whole row is left out.
  const device = [app.deviceModel, app.osVersion, app.locale].filter(Boolean);
  return (
    <>
      <Fact name={translate('Kind')}>{kind}</Fact>
      <Fact name={translate('Area')}>{area}</Fact>
      {screen && <Fact name={translate('Screen')}>{screen}</Fact>}
      <Fact name={translate('App')}>{`${app.platform} ${app.version} (${app.build})`}</Fact>
      {device.length > 0 && <Fact name={translate('Device')}>{withDots(device)}</Fact>}
      {contactEmail && (
        <Fact name={translate('Contact email')}>
          {contactEmail}
          {!contactEmailVerified && ` ${translate('(not verified)')}`}
        </Fact>
      )}
      {screenshot !== 'added' && (
        <Fact name={translate('Screenshot')}>
          {screenshot === 'waiting'
            ? translate('A screenshot may still arrive')
            : translate('No screenshot was sent')}
        </Fact>
      )}
    </>
  );
}
