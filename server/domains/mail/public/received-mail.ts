/** E-mails that do not come to a mailbox, read and stored as those are. */
import { MESSAGE_TEXT_LIMIT } from '#shared/vocabulary/chat.ts';
import { dropFiles, keepFiles } from '../reading/mail-files.ts';
import { readAnyhow } from '../reading/take-in.ts';
import type { KeptFile } from './incoming-mail.ts';

type ReceivedMail = {
  /** The same for every copy of it. */
  mark: string;
  from: { name: string | null; email: string | null };
  subject: string;
  /** As much as a chat message holds; longer ones are attached as they came. */
  text: string;
  files: KeptFile[];
  /** For one that is not wanted after all. */
  drop: () => void;
};

export async function receiveMail(
  organizationId: string,
  address: string,
  source: Buffer,
): Promise<ReceivedMail> {
  const mail = await readAnyhow(source, address, false);
  const isLong = mail.text.length > MESSAGE_TEXT_LIMIT;
  const whole = { name: 'Email.eml', content: source, cid: undefined };
  const kept = await keepFiles(organizationId, {
    ...mail,
    files: isLong ? [...mail.files, whole] : mail.files,
  });
  return {
    mark: mail.mark,
    from: mail.from,
    subject: mail.subject ?? '',
    text: mail.text.slice(0, MESSAGE_TEXT_LIMIT).toWellFormed(),
    files: kept.attachments,
    drop: () => dropFiles(kept),
  };
}
