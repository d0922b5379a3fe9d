/*
 * Shows the words about an e-mail's download link and, while the link can still be used, a button
 * that copies it and tells by a toast how that went.
 */
import { Link2 } from 'lucide-react';
import type { TicketMessage } from '#shared/records/messages.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { fileLinkText } from './message-texts.ts';
import style from './note.module.css';

/** Where an e-mail's files were too large to go with it. */
export function DownloadLinkNote({ link }: { link: NonNullable<TicketMessage['fileLink']> }) {
  const toast = useToast();
  const { url, state } = link;
  // The states that end a link are named, not those in which it works, so a state added later
  // counts as working until it is named here.
  const works = state !== 'expired' && state !== 'withdrawn';

  async function copy(address: string) {
    try {
      // Browsers can refuse the clipboard, and outside a secure page there may be none at all.
      // Both end in the catch, which tells how to copy by hand.
      await navigator.clipboard.writeText(address);
      toast(translate('Link copied.'));
    } catch {
      toast(translate('Could not copy. Open the link and copy it from the address bar.'), 'error');
    }
  }
  return (
    <div className={style.note}>
      <span>{fileLinkText(link)}</span>
      {works && url && (
        <Button variant="secondary" size="sm" icon={<Link2 />} onClick={() => void copy(url)}>
          {translate('Copy link')}
        </Button>
      )}
    </div>
  );
}
