import { useMemo, useState } from 'react';
import type { TicketMessage } from '#shared/records/messages.ts';
import { classes } from '#web/foundation/look/classes.ts';
import look from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { MailHtmlView } from '#web/mail/public/mail-view.tsx';
import { useEmailTextSize } from '../public/text-size/queries.ts';
import { ForwardedEmailCard } from './forwarded/forwarded-email-card.tsx';
import { parseForwardedEmail } from './forwarded/parse-forwarded.ts';
import style from './message-body.module.css';
import { PlainText } from './plain-text.tsx';

export function MessageBody({ message }: { message: TicketMessage }) {
  const { kind, html, text, via, attachments } = message;
  const size = useEmailTextSize();
  const forward = useMemo(() => (kind === 'in' ? parseForwardedEmail(text) : null), [kind, text]);
  const [asItCame, setAsItCame] = useState(false);
  if (html) {
    return (
      <div>
        <MailHtmlView
          html={html}
          files={attachments.flatMap(({ file }) => file ?? [])}
          size={size}
          // What was forwarded is what there is to read.
          unfolded={kind === 'in' && (forward !== null || isForwardSubject(message.subject))}
        />
      </div>
    );
  }
  if (via === 'chat' && !text && attachments.length > 0) return null;
  if (!forward) return <PlainText text={text} tidied={kind === 'in'} />;
  return (
    <>
      {asItCame ? <PlainText text={text} /> : <ForwardedEmailCard forward={forward} />}
      <button
        type="button"
        className={classes(look.link, look.small, style.toggle)}
        onClick={() => setAsItCame(!asItCame)}
      >
        {asItCame ? translate('Show it tidied') : translate('Show the email as it came')}
      </button>
    </>
  );
}

/** Some mail programs mark a forwarded e-mail there alone. */
const isForwardSubject = (subject: string | null): boolean =>
  /^\s*(?:fwd?|fw|wg|tr|rv|enc|i|vs|vb|pd|ynt|转发|轉寄)\s*[:：]/i.test(subject ?? '');
