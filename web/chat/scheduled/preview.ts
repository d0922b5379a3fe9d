import type { ScheduledMessage } from '#shared/records/chat.ts';
import { translate } from '#web/foundation/words.ts';

const LENGTH = 60;

/** The message on one line. */
export function scheduledPreviewText({
  text,
  files,
  links,
}: Pick<ScheduledMessage, 'text' | 'files' | 'links'>): string {
  const line = text.replace(/\s+/g, ' ').trim();
  if (line) return line.length > LENGTH ? `${line.slice(0, LENGTH).toWellFormed()}…` : line;
  const n = files.length + links.length;
  if (n === 0) return translate('GIF');
  return n === 1 ? translate('1 file') : translate('{n} files', { n });
}
