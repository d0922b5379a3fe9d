import { useId, useState } from 'react';
import type { TicketMessage } from '#shared/records/messages.ts';
import { splitQuoted } from '#shared/vocabulary/quoted-text.ts';
import { ContactText } from '#web/foundation/contact/contact-text.tsx';
import { inBlocks } from '#web/foundation/long-text/in-blocks.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import look from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { MailHtmlView } from '#web/mail/public/mail-view.tsx';
import style from './message-body.module.css';
import { useEmailTextSize } from './queries.ts';

export function MessageBody({ message: { html, text, via, attachments } }: { message: TicketMessage }) {
  const size = useEmailTextSize();
  if (html) {
    return (
      <div>
        <MailHtmlView html={html} files={attachments.flatMap(({ file }) => file ?? [])} size={size} />
      </div>
    );
  }
  const isFileOnly = via === 'chat' && !text && attachments.length > 0;
  return isFileOnly ? null : <PlainText text={text} />;
}

function PlainText({ text }: { text: string }) {
  const { fresh, earlier } = splitQuoted(text);
  return (
    <>
      <p dir="auto" className={classes(style.text, !fresh.trim() && look.muted)}>
        {fresh.trim() ? <ContactText text={fresh} /> : translate('(no text)')}
      </p>
      {earlier && <EarlierMessages text={earlier} />}
    </>
  );
}

function EarlierMessages({ text: earlier }: { text: string }) {
  const [isOpen, setOpen] = useState(false);
  const id = useId();
  return (
    <div className={style.earlier}>
      <button
        type="button"
        className={classes(look.link, look.small)}
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={() => setOpen(!isOpen)}
      >
        {isOpen ? translate('Hide earlier messages') : translate('Show earlier messages')}
      </button>
      <blockquote id={id} hidden={!isOpen} dir="auto" className={style.text}>
        {inBlocks(earlier, (block) => block)}
      </blockquote>
    </div>
  );
}
