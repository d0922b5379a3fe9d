import { ChevronDown } from 'lucide-react';
import { useId, useState } from 'react';
import type { TicketMessage } from '#shared/records/messages.ts';
import { splitQuoted } from '#shared/vocabulary/quoted-text.ts';
import { ContactText } from '#web/foundation/contact/contact-text.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './message-body.module.css';

export function MessageBody({ message }: { message: TicketMessage }) {
  const { fresh, earlier } = splitQuoted(message.text);
  const isFileOnly = message.via === 'chat' && !message.text && message.attachments.length > 0;
  if (isFileOnly) return null;
  return (
    <>
      <p dir="auto" className={classes(style.text, !fresh.trim() && text.muted)}>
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
      <Button
        variant="ghost"
        size="sm"
        icon={<ChevronDown className={classes(isOpen && style.turned)} />}
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={() => setOpen(!isOpen)}
      >
        {isOpen ? translate('Hide earlier messages') : translate('Show earlier messages')}
      </Button>
      <blockquote id={id} hidden={!isOpen} dir="auto" className={style.text}>
        {earlier}
      </blockquote>
    </div>
  );
}
