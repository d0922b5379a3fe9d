/*
 * Shows a temporary link inside a message: its name, a line about its state and, once it is ready,
 * buttons to download, copy and delete. State and received bytes come from useLinkArrival, and
 * both the line and the buttons follow them. Each button reports through toasts, while deleting
 * also refreshes the message the link belongs to.
 */
import { Copy, Download, Link2, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { TempLink } from '#shared/records/files.ts';
import { useLinkArrival } from '#web/files/public/sending/arrivals.ts';
import { formatFileSize } from '#web/foundation/format.ts';
import { nativeHost } from '#web/foundation/host.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate, withDots } from '#web/foundation/words.ts';
import { refreshMessage } from '../data/refresh-message.ts';
import { percent, useTimeLeft } from './link-state.ts';
import { deleteLink, downloadUrl } from './queries.ts';
import style from './temp-link-card.module.css';

/**
 * The message is not drawn here; it is passed on for DeleteButton to refresh.
 */
type TempLinkCardProps = { link: TempLink; message: ChatMessage };

/** A large file that anybody can download for a while. */
export function TempLinkCard({ link, message }: TempLinkCardProps) {
  const { state, received } = useLinkArrival(link);
  // The two fields must come after the spread, or the values in `link` would win and the line
  // could disagree with the buttons below it.
  const now = { ...link, state, received };
  return (
    <div className={style.card}>
      <span className={style.sign}>
        <Link2 />
      </span>
      <div className={style.words}>
        <b dir="auto" className={text.clip} title={link.name}>
          {link.name}
        </b>
        <small>
          <LinkState link={now} />
        </small>
      </div>
      {state === 'ready' && (
        <div className={style.actions}>
          <DownloadButton link={link} />
          <CopyButton url={link.url} />
          {link.canDelete && <DeleteButton link={link} message={message} />}
        </div>
      )}
    </div>
  );
}

function LinkState({ link }: { link: TempLink }) {
  const { state, size, received, expiresAt, downloads: n, maxDownloads: max } = link;
  // Stands before the returns because it is a hook, so it also runs for states that do not mention
  // the time.
  const time = useTimeLeft(expiresAt);
  if (state === 'failed') return translate('This upload stopped.');
  if (state === 'expired') return translate('This link has expired. The file was deleted.');
  if (state === 'arriving') return translate('Uploading… {n}%', { n: percent(received, size) });
  // For a ready 4 MB file this joins three parts: size and time left, the note on viruses, and a
  // count such as "3 of 100 downloads".
  return withDots([
    translate('Temporary link · {size} · Expires in {time}', { size: formatFileSize(size), time }),
    translate('Not checked for viruses'),
    translate('{n} of {max} downloads', { n, max }),
  ]);
}

function DownloadButton({ link }: { link: TempLink }) {
  const toast = useToast();
  const look = { variant: 'secondary', size: 'sm' } as const;
  // In a browser a plain link does the download. Inside a native host the file is handed over to
  // openFile, which needs a button and a way to tell of failure.
  if (!nativeHost) {
    return (
      <a href={downloadUrl(link)} rel="noreferrer" className={buttonLook(look)}>
        <Download />
        {translate('Download')}
      </a>
    );
  }
  const open = () =>
    nativeHost?.openFile(downloadUrl(link), link.name).catch((error: unknown) => {
      // This is false for something thrown that is not an Error, and empty for an Error without a
      // message. Both lead to the general text below.
      const reason = error instanceof Error && error.message;
      toast(reason || translate('The file could not be opened.'), 'error');
    });
  return (
    <Button {...look} icon={<Download />} onClick={() => void open()}>
      {translate('Download')}
    </Button>
  );
}

function CopyButton({ url }: { url: string }) {
  const toast = useToast();
  const copy = async () => {
    // writeText rejects when the browser denies access, and navigator.clipboard is undefined on
    // pages without a secure context. Both end in the catch, so the person learns of either.
    try {
      await navigator.clipboard.writeText(url);
      toast(translate('Link copied.'));
    } catch {
      toast(translate('Could not copy. Open the link and copy it from the address bar.'), 'error');
    }
  };
  return (
    <Button variant="ghost" size="sm" icon={<Copy />} onClick={() => void copy()}>
      {translate('Copy link')}
    </Button>
  );
}

/** Asks once more in its own words. */
function DeleteButton({ link, message }: TempLinkCardProps) {
  const toast = useToast();
  // Leaving the button sets this back through onBlur, so a question left unanswered does not turn
  // a later press into a deletion.
  const [isAsking, setAsking] = useState(false);
  // The second function runs only after the server has deleted the link. deleteLink changes
  // nothing on the page, so the message has to be refreshed here for the card to follow.
  const deleting = useAction(
    () => deleteLink(link.id),
    () => {
      refreshMessage(message);
      toast(translate('Link deleted.'));
    },
  );
  // The first press only asks, and the second sends the request. When that fails the button
  // returns to "Delete", so another try takes two presses again.
  const press = () =>
    isAsking ? deleting.mutate(undefined, { onError: () => setAsking(false) }) : setAsking(true);
  return (
    <Button
      variant={isAsking ? 'danger' : 'ghost'}
      size="sm"
      icon={<Trash2 />}
      busy={deleting.isPending}
      onClick={press}
      onBlur={() => setAsking(false)}
    >
      {isAsking ? translate('Delete the link?') : translate('Delete')}
    </Button>
  );
}
