/*
 * Loads the pinned messages of a conversation and lists each as a button with author, day and a
 * short text. The query decides what is seen: placeholder rows or an error while there is no data,
 * a hint when the list is empty, and otherwise the pins. A click hands the whole message to
 * onOpen.
 */
import { useQuery } from '@tanstack/react-query';
import { Pin } from 'lucide-react';
import type { ChatMessage } from '#shared/records/chat.ts';
import { dayWithoutYear } from '#web/foundation/format.ts';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { pinsQuery } from '../../data/queries.ts';
import { authorName } from '../../public/author-name.ts';
import style from './about.module.css';

type PinnedMessagesProps = { conversationId: string; onOpen: (pin: ChatMessage) => void };

export function PinnedMessages({ conversationId, onOpen }: PinnedMessagesProps) {
  // An error is shown just while there are no pins at all; if a later reload fails, the pins
  // already loaded stay in view.
  const { data: pins, error } = useQuery(pinsQuery(conversationId));
  return (
    <section>
      <h3>
        <Pin />
        {translate('Pinned: decisions and key information')}
      </h3>
      {!pins && (error ? <ErrorNotice error={error} /> : <SkeletonRows rows={2} />)}
      {pins?.length === 0 && (
        <p>
          {translate(
            'Nothing pinned yet. Pin a message (More actions, Pin) so newcomers can find decisions without reading everything.',
          )}
        </p>
      )}
      {pins && pins.length > 0 && (
        <ol className={style.pins}>
          {pins.map((pin) => (
            <li key={pin.id}>
              <button type="button" onClick={() => onOpen(pin)}>
                <span>
                  <b dir="auto">{authorName(pin)}</b>
                  <time dateTime={pin.at}>{dayWithoutYear(pin.at)}</time>
                </span>
                <span dir="auto" className={style.said}>
                  {pinText(pin)}
                </span>
              </button>
            </li>
          ))}
        </ol>
      )}
    </section>
  );
}

/**
 * Picks one line to stand for the message, and the first match wins: email subject, own text,
 * ticket, GIF, then the first file’s name or the forwarded message. A message with the text "See
 * this" and a ticket is therefore shown as "See this". An empty subject falls through to the text.
 * A ticket the reader may not see is named without its number.
 */
function pinText({ email, text, ticket, gif, forwarded, files }: ChatMessage): string {
  if (email?.subject || text) return email?.subject || text;
  if (ticket) return translate('Ticket #{n}', { n: ticket.visible ? ticket.number : '' });
  if (gif) return translate('GIF');
  if (!forwarded) return files[0]?.name ?? '';
  return translate('Forwarded: {text}', { text: forwarded.gif ? translate('GIF') : forwarded.text });
}
