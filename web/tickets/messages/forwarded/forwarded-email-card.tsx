/*
 * Draws a forwarded e-mail that was read from plain text: first what the forwarder wrote above it,
 * if anything, then a card with its sender, date, subject and body. It takes the parsed parts as
 * they are, and a fact that the header did not have gets no row.
 */
import { ContactText } from '#web/foundation/contact/contact-text.tsx';
import { translate } from '#web/foundation/words.ts';
import message from '../message-body.module.css';
import { PlainText } from '../plain-text.tsx';
import style from './forwarded.module.css';
import type { ForwardedEmail } from './parse-forwarded.ts';

export function ForwardedEmailCard({
  forward: { note, from, date, subject, body },
}: {
  forward: ForwardedEmail;
}) {
  const { name, email } = from;
  const sender = name && email ? `${name} <${email}>` : (name ?? email);
  const facts: [name: string, value: string | undefined][] = [
    [translate('From'), sender],
    [translate('Date'), date],
    [translate('Subject'), subject],
  ];
  return (
    <>
      {note && (
        <p dir="auto" className={message.text}>
          <ContactText text={note} />
        </p>
      )}
      <section aria-label={translate('Forwarded email')} className={style.card}>
        <h3>{translate('Forwarded email')}</h3>
        <dl className={style.fields}>
          {facts.map(
            ([label, value]) =>
              value && (
                <div key={label}>
                  <dt>{label}</dt>
                  <dd dir="auto">
                    <ContactText text={value} />
                  </dd>
                </div>
              ),
          )}
        </dl>
        <PlainText text={body} tidied />
      </section>
    </>
  );
}
