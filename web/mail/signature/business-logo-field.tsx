/*
 * Shows the business logo, lets each person choose whether it appears in their signature, and lets
 * those with the right replace or remove it. A chosen file goes through the hidden input to
 * shrinkLogo and then to the upload. Upload and removal are separate mutations that share one
 * error notice, so starting one from its button first clears the other. Whether the logo is shown
 * belongs to the parent, which hears of it through onShow.
 */
import { useMutation } from '@tanstack/react-query';
import { Trash2, Upload } from 'lucide-react';
import { useRef, useState } from 'react';
import type { PersonalSignature } from '#shared/records/signatures.ts';
import { useLocalFileUrl } from '#web/foundation/host/local-addresses.ts';
import controls from '#web/foundation/look/controls.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { logoUrl, removeLogo, uploadLogo } from './queries.ts';
import { shrinkLogo } from './shrink-logo.ts';
import style from './signature-dialog.module.css';

type BusinessLogoFieldProps = {
  mine: Pick<PersonalSignature, 'logo' | 'canChangeLogo'>;
  isShown: boolean;
  /**
   * Called by the checkbox, and also after an upload (true) or a removal (false).
   */
  onShow: (isShown: boolean) => void;
};

/** The company's one logo, which each person may show. */
export function BusinessLogoField({
  mine: { logo, canChangeLogo },
  isShown,
  onShow,
}: BusinessLogoFieldProps) {
  const chooser = useRef<HTMLInputElement>(null);
  const src = useLocalFileUrl(logo ? logoUrl(logo) : '');
  // Holds the address that failed to load, not just a yes or no. A new logo has another address,
  // so it is tried again without any reset.
  const [missing, setMissing] = useState('');
  const adding = useMutation({
    // Shrinking is part of the mutation, so the buttons stay blocked during it, and a failure
    // there appears in the same notice as a failed upload.
    mutationFn: async (file: File) => uploadLogo(await shrinkLogo(file)),
    // Also ticks the box for someone who had the old logo hidden and has now replaced it.
    onSuccess: () => onShow(true),
  });
  const removing = useMutation({ mutationFn: removeLogo, onSuccess: () => onShow(false) });
  // Either action blocks both buttons, so an upload and a removal cannot be started side by side.
  // The busy sign appears only on the one at work.
  const isBusy = adding.isPending || removing.isPending;
  const choose = (
    <Button
      variant="secondary"
      size="sm"
      icon={<Upload />}
      busy={adding.isPending}
      disabled={isBusy}
      onClick={() => {
        // Otherwise the error of an earlier removal would still stand there while a new logo is
        // chosen.
        removing.reset();
        chooser.current?.click();
      }}
    >
      {logo ? translate('Change the logo') : translate('Add the business logo')}
    </Button>
  );
  return (
    <section className={style.logo} aria-label={translate('Business logo')}>
      <h3>{translate('Business logo')}</h3>
      {logo && src && src !== missing && <img src={src} alt="" onError={() => setMissing(src)} />}
      {logo && (
        <label className={controls.choice}>
          <input type="checkbox" checked={isShown} onChange={({ target }) => onShow(target.checked)} />
          <span>{translate('Show the business logo')}</span>
        </label>
      )}
      <p className={style.hint}>{hintFor(logo !== null, canChangeLogo)}</p>
      {canChangeLogo && (
        <span className={style.buttons}>
          {choose}
          {logo && (
            <Button
              variant="ghost"
              size="sm"
              icon={<Trash2 />}
              busy={removing.isPending}
              disabled={isBusy}
              onClick={() => {
                // The notice puts the upload's error first, so an old one left here would hide a
                // failure of this removal.
                adding.reset();
                removing.mutate();
              }}
            >
              {translate('Remove it')}
            </Button>
          )}
        </span>
      )}
      {adding.isPending && (
        <p role="status" className={style.hint}>
          {translate('Making the logo small enough for email…')}
        </p>
      )}
      <ErrorNotice error={adding.error ?? removing.error} />
      <input
        ref={chooser}
        type="file"
        accept="image/png,image/jpeg"
        hidden
        onChange={({ currentTarget }) => {
          // The file is taken out before the input is cleared, since clearing empties its list. If
          // nothing was chosen, file is undefined and no upload starts.
          const [file] = currentTarget.files ?? [];
          if (file) adding.mutate(file);
          // So that the same file can be chosen again.
          currentTarget.value = '';
        }}
      />
    </section>
  );
}

/**
 * Picks the hint from two facts. With a logo, only those who can change it get one, namely that
 * the change affects everyone; without a logo, the others learn who can add it.
 */
function hintFor(hasLogo: boolean, canChange: boolean): string {
  if (hasLogo) {
    return canChange
      ? translate('The logo is the business’s: changing it changes it for everyone who shows it.')
      : '';
  }
  return canChange
    ? translate(
        'No logo yet. Add one and everyone on the team can show it in their signature. A PNG or JPEG; it is made small for email.',
      )
    : translate(
        'No business logo yet. An Owner or Administrator can add one here; then you can show it in your signature.',
      );
}
