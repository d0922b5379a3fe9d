/*
 * Lets the writer of an e-mail choose its main recipient and its copies. The choice is held by the
 * parent: each control builds a whole new `Recipients` from the present one, hands it to
 * `onChange` and is drawn again from the props. The select sets `to`, while the radio buttons and
 * the address field both set `cc`, so a change in one of these shows in the other.
 */
import { type Ref, useId } from 'react';
import type { Ticket } from '#shared/records/tickets.ts';
import { EMAIL_LIMITS } from '#shared/vocabulary/emails.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { Select } from '#web/foundation/ui/fields.tsx';
import { inOwnOrder, translate } from '#web/foundation/words.ts';
import { AddressListField, type AddressListHandle } from '../public/address-list-field.tsx';
import { copyOthers, nameForAddress, othersThan, type Recipients, recipientName } from './recipients.ts';
import style from './reply-copies.module.css';

type ReplyCopiesProps = {
  ticket: Ticket;
  recipients: Recipients;
  onChange: (recipients: Recipients) => void;
  /** Asked before sending, for an address that is typed and not added yet. */
  copies: Ref<AddressListHandle>;
};

/** Whom an e-mail goes to, and who gets a copy. */
export function ReplyCopies({ ticket, recipients, onChange, copies }: ReplyCopiesProps) {
  // A new `to` is taken out of `cc`, so nobody is in both: with `cc` [b, c], choosing b gives `to`
  // b and `cc` [c]. The former `to` is not copied by this. The options begin with the present
  // `to`, so the select has an option for its value even if `replyPeople` lacks it; the Set drops
  // the repeat.
  const { to, cc } = recipients;
  const { replyPeople } = ticket;
  const others = othersThan(to, ticket);
  return (
    <div className={style.copies}>
      {replyPeople.length > 1 && (
        <Select
          label={translate('To')}
          value={to}
          onChange={({ target }) =>
            onChange({ to: target.value, cc: cc.filter((address) => address !== target.value) })
          }
        >
          {[...new Set([...(to ? [to] : []), ...replyPeople])].map((address) => (
            <option key={address} value={address}>
              {nameWithAddress(ticket, address)}
            </option>
          ))}
        </Select>
      )}
      <WroteLast ticket={ticket} to={to} />
      {others.length > 0 && <WhoGetsIt {...{ ticket, recipients, others, onChange }} />}
      <AddressListField
        ref={copies}
        label={translate('Cc')}
        optional
        list={cc}
        onChange={(list) => onChange({ to, cc: list })}
        hint={translate('Copied on this email. Type an address, then press Enter or a comma. Up to {max}.', {
          max: EMAIL_LIMITS.recipients,
        })}
      />
    </div>
  );
}

function nameWithAddress(ticket: Ticket, address: string): string {
  const name = nameForAddress(ticket, address);
  // Without this case, an address that has no name would be written twice.
  return name === address ? address : inOwnOrder(`${name} <${address}>`);
}

/** Somebody other than the customer wrote last, and the answer goes to them. */
function WroteLast({ ticket, to }: { ticket: Ticket; to: string }) {
  const { customer, replyTo } = ticket;
  // The comparison below is exact, so it counts on `to` being in lower case as well.
  const customerEmail = customer?.email?.toLowerCase();
  // Choosing a third person in the select takes the sentence away, since `to` then differs from
  // `replyTo`.
  if (!to || !customerEmail || to === customerEmail || to !== replyTo?.email) return null;
  return (
    <p className={text.soft}>
      {translate(
        '{name} wrote the latest email, so this goes to them. {first} is not on it unless you add them.',
        { name: recipientName(ticket, to), first: customer?.name || customerEmail },
      )}
    </p>
  );
}

type WhoGetsItProps = Pick<ReplyCopiesProps, 'ticket' | 'recipients' | 'onChange'> & {
  others: readonly string[];
};

function WhoGetsIt({ ticket, recipients: { to, cc }, others, onChange }: WhoGetsItProps) {
  const name = useId();
  // Both marks are worked out from `cc`. With others [b, c], a `cc` of [b, c, d] marks the first
  // choice, [] the second, and [b] neither. `others` must not be empty, which the caller sees to:
  // `every` is true for an empty list, so both could be marked at once. The second choice also
  // clears copies that were typed by hand.
  const choices = [
    {
      words: translate('Reply all ({count} more)', { count: others.length }),
      isChosen: others.every((address) => cc.includes(address)),
      cc: copyOthers(others, cc),
    },
    {
      words: translate('Reply to {customer} only', { customer: recipientName(ticket, to) }),
      isChosen: cc.length === 0,
      cc: [],
    },
  ];
  return (
    <fieldset className={style.choices}>
      <legend className={text.hidden}>{translate('Who gets this email')}</legend>
      {choices.map((choice) => (
        <label key={choice.words} className={controls.choice}>
          <input
            type="radio"
            name={name}
            checked={choice.isChosen}
            onChange={() => onChange({ to, cc: choice.cc })}
          />
          <span>{choice.words}</span>
        </label>
      ))}
    </fieldset>
  );
}
