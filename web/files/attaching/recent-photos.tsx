/*
 * Shows a grid that begins with a camera tile, then a tile about access if the phone needs one,
 * then the recent photos and videos. It holds no state: the photos, the picks and the access come
 * from the sheet, and taps go back through the callbacks. The number on a photo is its place in
 * the order of picking, which is also the order in which the sheet loads them.
 */
import { Camera, Images, Settings, Video } from 'lucide-react';
import type { ReactNode } from 'react';
import { minutesText } from '#web/foundation/countdown.tsx';
import type { PhotoAccess, RecentPhoto } from '#web/foundation/host/phone-host.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import style from './attaching.module.css';

type RecentPhotosProps = {
  /**
   * "loading" and "failed" come from the sheet and not from the phone. Neither has a tile here.
   */
  access: PhotoAccess | 'loading' | 'failed';
  photos: readonly RecentPhoto[];
  /** Their ids, in the order in which they were picked. */
  picked: readonly string[];
  /** What was picked is being fetched: whatever ends the sheet now would hide how that went. */
  isBusy: boolean;
  onCamera: () => void;
  /** The phone may ask for access now. */
  onAsk: () => void;
  /**
   * Called for picking and for taking back alike; the owner of the picks tells which it is.
   */
  onPick: (id: string) => void;
};

/** The newest photos and videos of the phone, to pick from. */
export function RecentPhotos({ access, photos, picked, isBusy, onCamera, onAsk, onPick }: RecentPhotosProps) {
  return (
    <div role="group" aria-label={translate('Recent photos and videos')} className={style.recent}>
      <Tile
        icon={<Camera />}
        text={translate('Take a photo or video')}
        disabled={isBusy}
        onClick={onCamera}
      />
      {access === 'prompt' && (
        <Tile icon={<Images />} text={translate('Show recent photos')} onClick={onAsk} />
      )}
      {access === 'denied' && (
        <Tile
          icon={<Settings />}
          text={translate('Allow Photos in Settings to see them here')}
          onClick={() => nativeHost?.openSettings?.()}
        />
      )}
      {photos.map((photo, index) => {
        // Places count from 1, and an item that was not picked gives -1 + 1 = 0. With the picks b,
        // a, the photo b shows 1 and a shows 2.
        const place = picked.indexOf(photo.id) + 1;
        // The check is against undefined so that a video of 0 seconds still gets a length. 65.4
        // seconds become 1:05.
        const length = photo.seconds !== undefined && minutesText(Math.floor(photo.seconds));
        // Parts that do not apply are false and are left out of the label, as in "Photo, 1 of 2".
        const label = [
          photo.video ? translate('Video') : translate('Photo'),
          photo.video && length,
          translate('{n} of {total}', { n: index + 1, total: photos.length }),
          place > 0 && translate('chosen {n}', { n: place }),
        ];
        // The label replaces the button's content for screen readers, so it has to repeat the
        // length and the place, and the image needs no text of its own.
        return (
          <PlainButton
            key={photo.id}
            aria-label={withCommas(label)}
            aria-pressed={place > 0}
            className={style.photo}
            disabled={isBusy}
            onClick={() => onPick(photo.id)}
          >
            <img src={photo.thumb} alt="" />
            {photo.video && (
              <small>
                <Video />
                {length}
              </small>
            )}
            {place > 0 && <b>{place}</b>}
          </PlainButton>
        );
      })}
    </div>
  );
}

type TileProps = { icon: ReactNode; text: string; disabled?: boolean; onClick: () => void };

/**
 * The type is set after the passed props, so a tile never submits a form around it.
 */
const Tile = ({ icon, text, ...button }: TileProps) => (
  <button {...button} type="button" className={style.tile}>
    {icon}
    {text}
  </button>
);
