/*
 * Lets somebody on a phone add files to a message, either through the browser's file chooser or
 * from the recent photos that the native host offers. Files from the chooser go to the uploads at
 * once and close the sheet. Recent photos are first gathered as ids in picked, and attachPicked
 * then has the host load them. While that runs, isBusy keeps the sheet open so that its outcome
 * can be shown.
 */
import { Camera, File as FileIcon, Images, Video } from 'lucide-react';
import { useEffect, useEffectEvent, useId, useRef, useState } from 'react';
import { MAX_MESSAGE_FILES, MAX_VIDEO_BYTES } from '#shared/vocabulary/files.ts';
import type { PhotoAccess, RecentPhoto } from '#web/foundation/host/phone-host.ts';
import { nativeHost } from '#web/foundation/host.ts';
import text from '#web/foundation/look/text.module.css';
import { BesidePage } from '#web/foundation/ui/beside-page.tsx';
import { Button, PlainButton } from '#web/foundation/ui/button.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import type { Uploads } from '../public/sending/uploads.ts';
import { CancelledError } from '../public/video-for-phone.ts';
import { shrinkProgressText } from '../uploads/shrink-video.ts';
import style from './attaching.module.css';
import { RecentPhotos } from './recent-photos.tsx';
import { takeFocus } from './take-focus.ts';

type AttachSheetProps = { uploads: Pick<Uploads, 'add' | 'refuse'>; onClose: () => void };

/**
 * What one opening of the file chooser should offer. Whatever is left out counts as not wanted.
 */
type Choosing = { accept?: string; camera?: boolean; several?: boolean };

const LIBRARY: Choosing = { accept: 'image/*,video/*', several: true };

/** On phones: the camera, the photos and any other file. */
export function AttachSheet({ uploads, onClose }: AttachSheetProps) {
  const titleId = useId();
  const chooser = useRef<HTMLInputElement>(null);
  // This tells whether the phone can offer recent photos at all, not whether there are some. It
  // decides between the grid and the separate camera buttons.
  const hasRecent = nativeHost?.recentPhotos !== undefined;
  // It stays at "loading" when the host has nothing to answer, and neither of the notes on access
  // is shown then.
  const [access, setAccess] = useState<PhotoAccess | 'loading' | 'failed'>('loading');
  const [photos, setPhotos] = useState<readonly RecentPhoto[]>([]);
  const [picked, setPicked] = useState<readonly string[]>([]);
  const [isBusy, setBusy] = useState(false);
  const [progress, setProgress] = useState('');
  const [error, setError] = useState('');

  // With mayAsk false the photos are read without the phone asking for access. The tile in the
  // grid calls this again with true, so the question follows a tap and does not come up as the
  // sheet opens.
  async function readRecent(mayAsk: boolean) {
    try {
      const recent = await nativeHost?.recentPhotos?.(mayAsk);
      if (!recent) return;
      setAccess(recent.access);
      setPhotos(recent.photos);
    } catch {
      setAccess('failed');
    }
  }
  // The effect below should run once, when the sheet opens. An effect event may be left out of its
  // dependencies, although readRecent is a new function on each render.
  const readAtFirst = useEffectEvent(() => readRecent(false));
  useEffect(() => {
    void readAtFirst();
  }, []);

  // The buttons share one hidden input, so each call sets every option anew. Otherwise "Upload a
  // file" after "Take photo" would still accept only images and open the camera.
  function choose({ accept = '', camera = false, several = false }: Choosing) {
    const input = chooser.current;
    if (!input) return;
    // These are set on the element itself because the click follows at once; state would reach the
    // input only with the next render.
    Object.assign(input, { accept, multiple: several });
    // The attribute has to be removed and not just emptied, since its presence alone asks for the
    // camera.
    if (camera) input.setAttribute('capture', 'environment');
    else input.removeAttribute('capture');
    input.click();
  }
  // Loads the picked items in the order of picking. Files that are too large go to uploads.refuse
  // and the others to uploads.add. Either kind is an outcome, so with two picked and one of them
  // too large, both calls are made and the sheet closes.
  async function attachPicked() {
    setBusy(true);
    setError('');
    setProgress('');
    const unreadable = translate('Those photos could not be opened. Try again.');
    try {
      const loaded = await nativeHost?.loadPhotos?.(picked, {
        maxVideoBytes: MAX_VIDEO_BYTES,
        onProgress: (now) => setProgress(shrinkProgressText(now)),
      });
      // A host that returns nothing counts as having loaded nothing. The sheet then stays open and
      // says that the photos could not be opened.
      const { files = [], tooLarge = [] } = loaded ?? {};
      if (tooLarge.length > 0) uploads.refuse(tooLarge);
      if (files.length > 0) uploads.add(files);
      if (files.length + tooLarge.length > 0) onClose();
      else setError(unreadable);
    } catch (failure) {
      // Despite its name this holds the message itself, or something falsy, so the next line can
      // show it or fall back to the general text. Cancelling is no error: the sheet stays open
      // without a message and the picks are kept.
      const isTold = failure instanceof Error && failure.message;
      if (!(failure instanceof CancelledError)) setError(isTold || unreadable);
    }
    setBusy(false);
    setProgress('');
  }
  const waiting = picked.length === 1 ? translate('Getting it ready…') : translate('Getting them ready…');
  const attach =
    picked.length === 1 ? translate('Attach 1 item') : translate('Attach {n} items', { n: picked.length });
  return (
    <BesidePage>
      <Modal
        open
        lightly
        onDismiss={() => {
          // Leaving is ignored while photos are being loaded, since the loading would go on
          // without anybody seeing how it ends.
          if (!isBusy) onClose();
        }}
        labelledBy={titleId}
        className={style.sheet}
      >
        <header>
          <h2 id={titleId} ref={takeFocus} tabIndex={-1}>
            {hasRecent ? translate('Photos and videos') : translate('Add to your message')}
          </h2>
          {hasRecent && (
            <PlainButton className={text.link} disabled={isBusy} onClick={() => choose(LIBRARY)}>
              {translate('View library')}
            </PlainButton>
          )}
        </header>
        <input
          ref={chooser}
          type="file"
          hidden
          onChange={({ currentTarget }) => {
            // The list is copied before the input is cleared, because clearing empties the input's
            // own list. Without the clearing, choosing the same file again would not fire a
            // change.
            const files = [...(currentTarget.files ?? [])];
            currentTarget.value = '';
            if (files.length === 0) return;
            uploads.add(files);
            onClose();
          }}
        />
        {hasRecent && (
          <RecentPhotos
            {...{ access, photos, picked, isBusy }}
            onCamera={() => choose({ accept: 'image/*,video/*', camera: true })}
            onAsk={() => void readRecent(true)}
            onPick={(id) => {
              // A second tap takes the item out and the later ones move up: without b, the picks
              // a, b, c become a, c, and c goes from 3 to 2. At the limit a tap on another item
              // does nothing.
              if (picked.includes(id)) setPicked(picked.filter((other) => other !== id));
              else if (picked.length < MAX_MESSAGE_FILES) setPicked([...picked, id]);
            }}
          />
        )}
        {access === 'limited' && (
          <p className={text.muted}>
            {translate(
              'Showing only the photos you allowed Halvo Varno to see. View library has all of them.',
            )}
          </p>
        )}
        {access === 'failed' && (
          <p className={text.muted}>
            {translate('Recent photos could not be shown. View library still works.')}
          </p>
        )}
        <div className={style.ways}>
          {!hasRecent && (
            <>
              <Button
                variant="secondary"
                icon={<Camera />}
                onClick={() => choose({ accept: 'image/*', camera: true })}
              >
                {translate('Take photo')}
              </Button>
              <Button
                variant="secondary"
                icon={<Video />}
                onClick={() => choose({ accept: 'video/*', camera: true })}
              >
                {translate('Record video')}
              </Button>
              <Button variant="secondary" icon={<Images />} onClick={() => choose(LIBRARY)}>
                {translate('Photos and videos')}
              </Button>
            </>
          )}
          <Button
            variant="secondary"
            icon={<FileIcon />}
            disabled={isBusy}
            onClick={() => choose({ several: true })}
          >
            {translate('Upload a file')}
          </Button>
        </div>
        {error && (
          <p role="alert" className={style.bad}>
            {error}
          </p>
        )}
        {picked.length > 0 && (
          <Button block size="lg" busy={isBusy} onClick={() => void attachPicked()}>
            {isBusy ? progress || waiting : attach}
          </Button>
        )}
        {isBusy && nativeHost?.cancelVideo && (
          <button type="button" className={text.link} onClick={() => nativeHost?.cancelVideo?.()}>
            {translate('Cancel')}
          </button>
        )}
        {picked.length === MAX_MESSAGE_FILES && (
          <p className={text.muted}>
            {translate('Up to {n} files in one message.', { n: MAX_MESSAGE_FILES })}
          </p>
        )}
      </Modal>
    </BesidePage>
  );
}
