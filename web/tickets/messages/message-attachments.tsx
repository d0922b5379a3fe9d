/*
 * Lists the files of a message in two groups: those that were kept, which can be opened through
 * `MessageFiles`, and those that were not, by name with their size and the reason. Pictures that
 * the HTML shows in their places are taken out before the split, so that they do not appear twice.
 */
import type { Attachment, TicketMessage } from '#shared/records/messages.ts';
import { MessageFiles } from '#web/files/public/message-files.tsx';
import { formatFileSize } from '#web/foundation/format.ts';
import { translate, translateSaid, withDots } from '#web/foundation/words.ts';
import style from './message-attachments.module.css';

export function MessageAttachments({ message: { html, attachments } }: { message: TicketMessage }) {
  // Without HTML there is no place where a picture could show, so inline ones are listed too. With
  // it, those not viewable or still waiting for their scan stay in the list, or nobody would know
  // of them.
  const listed = html ? attachments.filter((attachment) => !isShownInside(attachment)) : attachments;
  // Drops the attachments without a file, and tells the compiler so in the same step.
  const kept = listed.flatMap(({ file }) => file ?? []);
  const lost = listed.filter(({ file }) => !file);
  return (
    <>
      <MessageFiles files={kept} />
      {lost.length > 0 && (
        <ul className={style.lost} aria-label={translate('Files that were not kept')}>
          {lost.map(({ name, size, note }, place) => (
            // oxlint-disable-next-line react/no-array-index-key -- several can have the same name
            <li key={place} title={note ? translateSaid(note) : undefined}>
              <bdi>{name}</bdi>
              <small>{withDots([size > 0 && formatFileSize(size), note && translateSaid(note)])}</small>
            </li>
          ))}
        </ul>
      )}
    </>
  );
}

/** A picture that the e-mail's own HTML shows. */
const isShownInside = ({ inline, file }: Attachment) =>
  inline && file !== null && file.viewable && file.scan !== 'pending';
