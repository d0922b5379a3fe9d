/*
 * Draws a text with small buttons after the links, e-mail addresses and phone numbers found in it.
 * The text is handled block by block; each block is split into parts, and `ContactPart` draws a
 * part by its type. A press on an e-mail or call button asks `openers.ts` first, and only when
 * nobody there takes it does the browser follow the link.
 */
import { ExternalLink, Mail, MessageSquare, Phone } from 'lucide-react';
import { memo } from 'react';
import { type FoundPart, findContactParts } from '#shared/texts/find-contact-parts.ts';
import { inBlocks } from '../long-text/in-blocks.tsx';
import look from '../look/text.module.css';
import { callNumber, emailAction, textNumber } from '../openers.ts';
import { translate } from '../words.ts';
import { useContactButtons } from './choices.ts';
import style from './contact-text.module.css';
import { numbersInOrder } from './numbers-in-order.tsx';

/** A text with buttons after its addresses and phone numbers, unless the person wants none. */
export const ContactText = memo(function ContactText({ text }: { text: string }) {
  const hasButtons = useContactButtons();
  // With the buttons off `findContactParts` is not run at all; only the order of phone numbers is
  // still looked after.
  return inBlocks(text, (block) => (hasButtons ? contactParts(block) : numbersInOrder(block)));
});

const contactParts = (text: string) =>
  // oxlint-disable-next-line react/no-array-index-key -- parts of a text have nothing but their places
  findContactParts(text).map((part, index) => <ContactPart key={index} part={part} />);

/** Addresses and numbers read from left to right in every language. */
export function ContactPart({ part }: { part: FoundPart }) {
  switch (part.type) {
    case 'text':
      // Plain text can still hold digits that were not found to be a phone number, and these need
      // their order kept too.
      return numbersInOrder(part.v);
    case 'link':
      return (
        <>
          <a
            dir="ltr"
            className={look.link}
            href={part.href}
            title={part.href}
            target="_blank"
            rel="noopener noreferrer"
          >
            {part.v}
          </a>
          <a
            className={style.action}
            href={part.href}
            title={translate('Open link')}
            aria-label={translate('Open {value}', { value: part.v })}
            target="_blank"
            rel="noopener noreferrer"
          >
            <ExternalLink />
          </a>
        </>
      );
    case 'email':
      return (
        <>
          <span dir="ltr">{part.v}</span>
          <a
            className={style.action}
            href={part.mailto}
            title={translate('Email')}
            aria-label={translate('Email {value}', { value: part.v })}
            onClick={(event) => {
              // True means that the press was taken, at once or to be answered later; following
              // `mailto` as well would open the e-mail twice.
              if (emailAction(part.v)) event.preventDefault();
            }}
          >
            <Mail />
          </a>
        </>
      );
    // Calling is a link that works by itself when `callNumber` returns false. Texting has no
    // address to fall back on, so `textNumber` has to open the device's app as well.
    case 'phone':
      return (
        <>
          <span dir="ltr" className={style.number}>
            {part.v}
          </span>
          <a
            className={style.action}
            href={part.tel}
            title={translate('Call')}
            aria-label={translate('Call {value}', { value: part.v })}
            onClick={(event) => {
              // `part.tel` is what gets dialled and `part.v` what was written: "415-555-2671 x 12"
              // comes with `tel:+14155552671,12`.
              if (callNumber(part.tel, part.v)) event.preventDefault();
            }}
          >
            <Phone />
          </a>
          <button
            type="button"
            className={style.action}
            title={translate('Text|phone')}
            aria-label={translate('Text {value}', { value: part.v })}
            onClick={() => textNumber(part.tel, part.v)}
          >
            <MessageSquare />
          </button>
        </>
      );
  }
}
