/*
 * Shows the chat's logo with buttons to add, change or remove it, and sends each action to the
 * server at once. The upload button only opens a hidden file input, whose change handler hands the
 * picked file to the upload mutation. Both mutations put a failure into one shared error state.
 * The picture shown follows the `logoPath` prop; no copy of it is kept here.
 */
import { useMutation } from '@tanstack/react-query';
import { Trash2, Upload } from 'lucide-react';
import { useRef, useState } from 'react';
import { LIVE_CHAT_LOGO_MAX_BYTES } from '#shared/vocabulary/live-chat.ts';
import { useLocalFileUrl } from '#web/foundation/host/local-addresses.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { UserError } from '#web/foundation/ui/errors.ts';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './live-chat.module.css';
import { removeLiveChatLogo, uploadLiveChatLogo } from './queries.ts';

/** The chat's logo. It changes at once, whatever else is still to be saved. */
export function LogoField({ logoPath }: { logoPath: string | null }) {
  const chooser = useRef<HTMLInputElement>(null);
  const src = useLocalFileUrl(logoPath ?? undefined);
  const [error, setError] = useState<unknown>(null);
  const adding = useMutation({
    mutationFn: async (file: File) => {
      // Checked before anything is sent; a file of exactly the limit passes. Throwing inside the
      // mutation takes the message down the same `onError` path as a refusal by the server.
      if (file.size > LIVE_CHAT_LOGO_MAX_BYTES) {
        throw new UserError(translate('Choose a picture under 512 KB.'));
      }
      await uploadLiveChatLogo(file);
    },
    onError: setError,
  });
  const removing = useMutation({ mutationFn: removeLiveChatLogo, onError: setError });
  // Either request disables both buttons, so an upload and a removal can't be started side by side
  // from here. `busy` on each button tells which of them is running.
  const isBusy = adding.isPending || removing.isPending;
  return (
    <div role="group" aria-label={translate('Logo')} className={style.group}>
      <h3>{translate('Logo')}</h3>
      {logoPath ? (
        <img className={style.logo} src={src} alt={translate('Your chat logo')} />
      ) : (
        <p className={style.hint}>
          {translate(
            'No logo yet. A PNG, JPEG or WebP picture under 512 KB. It can be on the bubble and at the top of the chat.',
          )}
        </p>
      )}
      <div className={style.buttons}>
        <Button
          variant="secondary"
          size="sm"
          icon={<Upload />}
          busy={adding.isPending}
          disabled={isBusy}
          onClick={() => chooser.current?.click()}
        >
          {logoPath ? translate('Change the logo') : translate('Add a logo')}
        </Button>
        {logoPath && (
          <Button
            variant="ghost"
            size="sm"
            icon={<Trash2 />}
            busy={removing.isPending}
            disabled={isBusy}
            onClick={() => {
              // Success does not clear the error, so an old one has to go before the next attempt.
              setError(null);
              removing.mutate();
            }}
          >
            {translate('Remove it')}
          </Button>
        )}
      </div>
      <ErrorNotice error={error} />
      <input
        ref={chooser}
        type="file"
        hidden
        accept="image/png,image/jpeg,image/webp"
        aria-label={translate('Logo file')}
        onChange={({ currentTarget }) => {
          // With no file picked, `file` is undefined: only the old error is cleared and nothing is
          // sent.
          const [file] = currentTarget.files ?? [];
          setError(null);
          if (file) adding.mutate(file);
          // So that the same file can be chosen again.
          currentTarget.value = '';
        }}
      />
    </div>
  );
}
