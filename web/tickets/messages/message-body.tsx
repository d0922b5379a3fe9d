/*
 * Chooses how the words of a message are drawn: HTML in the mail view, a forward in plain text as
 * a tidied card, and other text plainly. HTML is asked first, so the card is for messages without
 * it. A translation goes around the HTML or into the plain text, but not with a forward.
 */
import { useMemo, useState } from 'react';
import type { TicketMessage } from '#shared/records/messages.ts';
import { TranslatedText } from '#web/ai/public/translated-text.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import look from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { MailHtmlView } from '#web/mail/public/mail-view.tsx';
import { asTranslatable } from '../customer-language.ts';
import { useEmailTextSize } from '../public/text-size/queries.ts';
import { ForwardedEmailCard } from './forwarded/forwarded-email-card.tsx';
import { parseForwardedEmail } from './forwarded/parse-forwarded.ts';
import style from './message-body.module.css';
import { PlainText } from './plain-text.tsx';

export function MessageBody({ message }: { message: TicketMessage }) {
  const { kind, html, text, via, attachments } = message;
  const size = useEmailTextSize();
  // Read before any return, as hooks must run in the same order each time, and kept so that the
  // toggle below does not read a long text again. Only what came in can be a forward.
  const forward = useMemo(() => (kind === 'in' ? parseForwardedEmail(text) : null), [kind, text]);
  const [asItCame, setAsItCame] = useState(false);
  const translated = asTranslatable(message);
  if (html) {
    // What was forwarded is what there is to read.
    const isForwarded = kind === 'in' && (forward !== null || isForwardSubject(message.subject));
    // Attachments that were not kept have no file to hand to the view.
    const files = attachments.flatMap(({ file }) => file ?? []);
    const view = (
      <div>
        <MailHtmlView html={html} files={files} size={size} unfolded={isForwarded} />
      </div>
    );
    // A forwarded e-mail is shown without its translation, even when there is one.
    if (!translated || isForwarded) return view;
    return (
      <TranslatedText of={translated} draw={(text) => <PlainText text={text} />}>
        {view}
      </TranslatedText>
    );
  }
  // A chat message can be a file alone. Its attachments speak for it, and no body is drawn to say
  // that there is no text.
  if (via === 'chat' && !text && attachments.length > 0) return null;
  // Only incoming text is tidied. What the team wrote stands as it was written.
  if (!forward) return <PlainText text={text} tidied={kind === 'in'} translated={translated} />;
  // The toggle changes nothing but the drawing: the untouched text stays in the message, so
  // whatever the parser dropped can still be read.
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
