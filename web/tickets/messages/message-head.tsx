/*
 * Draws the top of a message: the writer's picture and name, a small line on where it came from or
 * went, its age, and the actions that the card passes as children. The small line is gathered by
 * `secondLine` from the channel, the direction and the addresses, and is not drawn when it is
 * empty.
 */
import { Sparkles } from 'lucide-react';
import type { ReactNode } from 'react';
import type { TicketMessage } from '#shared/records/messages.ts';
import { Ago } from '#web/foundation/ago.tsx';
import text from '#web/foundation/look/text.module.css';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { translate, withCommas, withDots } from '#web/foundation/words.ts';
import { ShownTag } from '#web/help/public/shown-tag.tsx';
import style from './message-head.module.css';
import { writerName } from './writer.ts';

type MessageHeadProps = {
  /** Of the writer's name. */
  id: string;
  message: TicketMessage;
  /** Its actions. */
  children: ReactNode;
};

/**
 * The name is needed twice, for the picture and as the text that carries `id`. The card is
 * labelled by that id, so it must stay on the element around the name.
 */
export function MessageHead({ id, message, children }: MessageHeadProps) {
  const { kind, author, from, byQimo, at } = message;
  const name = writerName(message);
  const line = secondLine(message);
  // For what went out the picture goes by the membership, which is undefined when the author is
  // null. For what came in there is no membership, and the address serves as the seed.
  return (
    <header className={style.head}>
      {kind === 'out' ? (
        <PersonAvatar name={name} size={32} membershipId={author?.membershipId} />
      ) : (
        <Avatar name={name} size={32} seed={from.email ?? undefined} />
      )}
      <div className={style.writer}>
        <div className={style.name}>
          <b id={id}>
            {byQimo && <Sparkles />}
            <bdi>{name}</bdi>
          </b>
          <ShownTag kind="email" itemId={message.id} />
        </div>
        {line && (
          <small dir="auto" className={text.clip} title={line}>
            {line}
          </small>
        )}
      </div>
      <Ago time={at} withClock />
      <span className={style.actions}>{children}</span>
    </header>
  );
}

/** Where it came from, or to whom it went. */
function secondLine({ kind, via, from, to, cc, bcc, autoReply }: TicketMessage): string {
  const notes: string[] = [];
  const hasAddresses = via === 'email' || via === 'crm';
  // The address is added only beside a name. A chat gets no address here even if it has both, as
  // the channel is asked first.
  if (hasAddresses && kind === 'in' && from.name && from.email) notes.push(`<${from.email}>`);
  if (hasAddresses && kind === 'out') {
    // An empty list gives `false` in place of words. With one copy and no blind copies the note
    // reads “emailed Helen, copy to Mia”.
    const copies = cc.length > 0 && translate('copy to {list}', { list: withCommas(cc) });
    const blindCopies = bcc.length > 0 && translate('blind copy to {list}', { list: withCommas(bcc) });
    notes.push(withCommas([translate('emailed {list}', { list: withCommas(to) }), copies, blindCopies]));
  }
  // These two come on top of the addresses and do not replace them: an automatic reply by e-mail
  // first tells to whom it went, then what it was.
  if (via === 'crm') notes.push(translate('through the Halvo CRM estimate link'));
  if (autoReply) notes.push(translate('the mailbox’s “we got your email” reply, sent by Halvo Varno'));
  return withDots(notes);
}
