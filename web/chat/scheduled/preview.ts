/*
 * Tells a waiting message by its words or, where the preview of them comes out empty, by what is
 * attached.
 */
import type { ScheduledMessage } from '#shared/records/chat.ts';
import { scheduledPreview } from '#web/foundation/compose/scheduled-preview.ts';
import { translate } from '#web/foundation/words.ts';

/** The message on one line. */
export function scheduledPreviewText({
  text,
  files,
  links,
}: Pick<ScheduledMessage, 'text' | 'files' | 'links'>): string {
  const line = scheduledPreview(text);
  if (line) return line;
  // One file and one link make "2 files".
  const n = files.length + links.length;
  if (n === 0) return translate('GIF');
  return n === 1 ? translate('1 file') : translate('{n} files', { n });
}
