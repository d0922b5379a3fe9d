/*
 * Shows the drawer where people set their picture and nickname and find the link to their account.
 * OpenSheet brings together two kinds of unsaved work, typed text and a chosen photo, so that
 * closing can ask first. useNewPicture holds the steps of reading, saving and removing a picture,
 * and ProfilePicture draws their state. Uploading and removing also update the shared list of
 * pictures, so nothing here has to pass the new picture on.
 */
import { useMutation } from '@tanstack/react-query';
import { ImageUp } from 'lucide-react';
import { useRef, useState } from 'react';
import { linkTargetProps } from '#web/foundation/host/crm-embed.ts';
import { isNativeApp } from '#web/foundation/host.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { PersonAvatar, useMyNickname, usePictureVersions } from '#web/foundation/people.tsx';
import { useAskToLeave } from '#web/foundation/ui/ask-to-leave.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { errorText } from '#web/foundation/ui/errors.ts';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { removeMyPicture, uploadMyPicture } from '../queries.ts';
import { NicknameForm } from './nickname-form.tsx';
import { type NewPicture, PictureReadError, pictureFromPhoto } from './picture-from-photo.ts';
import style from './profile.module.css';

/** What everyone in the organization sees of the person. */
export function ProfileSheet({ open, onClose }: { open: boolean; onClose: () => void }) {
  // Mounted only while open, so a chosen photo, typed text and old errors are gone the next time.
  return open ? <OpenSheet onClose={onClose} /> : null;
}

function OpenSheet({ onClose }: { onClose: () => void }) {
  const { user, membership, accountUrl, varnoGuest } = useMe().me;
  // Set by the nickname form, which reports false again once the text is saved or typed back.
  const [isTyped, setTyped] = useState(false);
  const picture = useNewPicture();
  // A chosen photo counts as a change until it is saved, even if nothing was typed.
  const leaving = useAskToLeave({
    isChanged: isTyped || picture.chosen !== null,
    text: translate('What you chose or typed here is not saved yet.'),
    onLeave: onClose,
  });
  // Does nothing while a picture is being uploaded or removed. Otherwise it goes by way of the
  // question about unsaved work, so the drawer and its button should both use this and not
  // onClose.
  const close = () => {
    if (!picture.isSaving) leaving.close();
  };
  return (
    <Drawer
      open
      onClose={close}
      title={translate('Profile')}
      footer={
        <Button variant="secondary" disabled={picture.isSaving} onClick={close}>
          {translate('Done|button')}
        </Button>
      }
    >
      <ProfilePicture {...picture} />
      <section className={style.section}>
        <h3>{translate('Your name')}</h3>
        <b dir="auto">{user.displayName}</b>
        {isNativeApp() ? (
          <p>{translate('Change it in your Halvo Account')}</p>
        ) : (
          <a href={accountUrl} {...linkTargetProps()} className={text.link}>
            {translate('Change it in your Halvo Account')}
          </a>
        )}
        {membership && !varnoGuest && <OwnNickname onTyped={setTyped} />}
      </section>
      {leaving.question}
    </Drawer>
  );
}

/**
 * Until the nickname has loaded, `current` is undefined and the form does not save.
 */
function OwnNickname({ onTyped }: { onTyped: (isChanged: boolean) => void }) {
  const { data } = useMyNickname();
  return (
    <NicknameForm
      whose="me"
      current={data?.nickname}
      label={translate('What people here call you')}
      hint={translate('For example MD. Sibbo knows you by this too.')}
      onTyped={onTyped}
    />
  );
}

/** One step after the other: a photo is read, shown, and saved. */
function useNewPicture() {
  const toast = useToast();
  // An empty string stands in for a person without a membership. It serves to find their entry in
  // the list of pictures, not to choose whose picture is removed.
  const me = useMe().me.membership?.id ?? '';
  const [chosen, setChosen] = useState<NewPicture | null>(null);
  const reading = useMutation({ mutationFn: pictureFromPhoto, onSuccess: setChosen });
  const saving = useMutation({
    mutationFn: uploadMyPicture,
    // The choice is dropped on success alone: after a failed upload the preview stays and can be
    // saved again.
    onSuccess: () => {
      setChosen(null);
      toast(translate('Profile picture saved'));
    },
  });
  const removing = useMutation({
    mutationFn: () => removeMyPicture(me),
    onSuccess: () => toast(translate('Profile picture removed')),
  });
  // A mutation keeps its error until it is reset. All three are cleared before a new step,
  // otherwise an old failure would still be shown beside it.
  const forget = () => [reading, saving, removing].forEach((step) => step.reset());
  // Whatever else went wrong with it, another photo is the way on.
  const unread: Error | null = reading.error && new PictureReadError();
  return {
    chosen,
    error: unread ?? saving.error ?? removing.error,
    isReading: reading.isPending,
    isUploading: saving.isPending,
    isRemoving: removing.isPending,
    isSaving: saving.isPending || removing.isPending,
    // Drops the earlier choice before reading, so if the new photo fails, the person's present
    // avatar stands there and not the previous preview.
    choose: (photo: File) => {
      forget();
      setChosen(null);
      reading.mutate(photo);
    },
    // Sends the blob that was made when the photo was chosen; nothing is encoded again.
    save: () => {
      forget();
      if (chosen) saving.mutate(chosen.blob);
    },
    remove: () => {
      forget();
      removing.mutate();
    },
  };
}

/**
 * Shows the chosen preview if there is one, and otherwise the avatar that others see. The visible
 * button opens the hidden file input at the end, whose change handler hands the photo to `choose`.
 */
function ProfilePicture({
  chosen,
  error,
  isReading,
  isUploading,
  isRemoving,
  isSaving,
  choose,
  save,
  remove,
}: ReturnType<typeof useNewPicture>) {
  const { user, membership, organization } = useMe().me;
  const chooser = useRef<HTMLInputElement>(null);
  // Looks for a saved picture under the person's membership. Removing is offered if there is one
  // and no new photo is waiting.
  const hasPicture = usePictureVersions().has(membership?.id ?? '');
  // Blocks saving and removing while a photo is read. The button for choosing is disabled by
  // isSaving alone.
  const isBusy = isReading || isSaving;
  return (
    <section className={style.section}>
      <h3>{translate('Profile picture')}</h3>
      <p>
        {translate('Your picture shows next to your name in chat and on the team, for everyone in {org}.', {
          org: organization?.name ?? translate('this organization'),
        })}
      </p>
      {chosen ? (
        <>
          <img
            src={chosen.preview}
            alt={translate('Your new picture, as it will show')}
            className={style.picture}
          />
          <p className={text.small}>
            {translate('The middle of your photo, cut to a square. Not right? Choose another photo.')}
          </p>
        </>
      ) : (
        <PersonAvatar membershipId={membership?.id} name={user.displayName} size={160} />
      )}
      <span className={style.buttons}>
        {chosen && (
          <Button busy={isUploading} disabled={isBusy} onClick={save}>
            {translate('Save picture')}
          </Button>
        )}
        <Button
          variant="secondary"
          icon={<ImageUp />}
          busy={isReading}
          disabled={isSaving}
          onClick={() => chooser.current?.click()}
        >
          {translate('Choose a photo')}
        </Button>
        {hasPicture && !chosen && (
          <Button variant="ghost" busy={isRemoving} disabled={isBusy} onClick={remove}>
            {translate('Remove picture')}
          </Button>
        )}
      </span>
      {error && <Notice kind="error">{errorText(error)}</Notice>}
      <input
        ref={chooser}
        type="file"
        accept="image/*"
        hidden
        aria-label={translate('Choose a photo')}
        onChange={({ currentTarget }) => {
          // Without a file nothing happens, and the earlier choice stays.
          const [photo] = currentTarget.files ?? [];
          if (photo) choose(photo);
          // So that the same photo can be chosen again.
          currentTarget.value = '';
        }}
      />
    </section>
  );
}
