/*
 * Offers the ways to deal with a video over the size limit: a smaller copy, a part of it, a link
 * where that is allowed, or nothing. The sheet changes no video itself; it reports the choice
 * through onChoose. The video's length, read from a local address of the file, decides which
 * choices are possible and which stands out. Trimming takes the place of the choices within the
 * same sheet until it is sent or left.
 */
import { Link, Scissors, Shrink, X } from 'lucide-react';
import { type ReactNode, useEffect, useId, useState } from 'react';
import { MAX_VIDEO_BYTES } from '#shared/vocabulary/files.ts';
import { formatFileSize } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { BesidePage } from '#web/foundation/ui/beside-page.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import type { BigVideo, BigVideoAnswer } from '../uploads/upload-list.ts';
import style from './attaching.module.css';
import { takeFocus } from './take-focus.ts';
import { TrimVideo } from './trim-video.tsx';
import { videoDuration } from './video-frames.ts';
import { estimateVideoBytes, fitsVideoLimit } from './video-size.ts';

type BigVideoSheetProps = {
  video: BigVideo;
  /** It may go as a temporary link. */
  canLink: boolean;
  /**
   * Closing the sheet is an answer too: dismissing it and the Cancel button both give the kind
   * "cancel".
   */
  onChoose: (choice: BigVideoAnswer) => void;
};

/** Asks what to do with a video that is too large to send. Give it the video's key. */
export function BigVideoSheet({ video: { file }, canLink, onChoose }: BigVideoSheetProps) {
  const titleId = useId();
  const [address, setAddress] = useState('');
  // Null until it is known; undefined when it cannot be read.
  const [duration, setDuration] = useState<number | null | undefined>(null);
  const [isTrimming, setTrimming] = useState(false);
  // The address keeps the file reachable until it is revoked, so the cleanup does that when the
  // file changes or the sheet goes. The effect does not reset the length or isTrimming, which is
  // why another video needs another key.
  useEffect(() => {
    const local = URL.createObjectURL(file);
    setAddress(local);
    void videoDuration(local).then(setDuration);
    return () => URL.revokeObjectURL(local);
  }, [file]);
  const cancel = () => onChoose({ kind: 'cancel' });
  // A length that is unknown or zero counts as fitting. The smaller copy is then still offered,
  // while trimming is not, because its sliders need a length.
  const fits = !duration || fitsVideoLimit(duration);

  // Without a length there is no estimate, so only the quality is named. With one, the text gives
  // either the expected size or the reason why the button is disabled: a video of 240,000 ms gets
  // the latter.
  function sizeOfCopy(): string {
    if (!duration) return translate('720p, sound kept');
    return fits
      ? translate('About {size}, 720p, sound kept', { size: formatFileSize(estimateVideoBytes(duration)) })
      : translate('Too long to fit, even smaller. Trim it instead.');
  }
  return (
    <BesidePage>
      <Modal open lightly onDismiss={cancel} labelledBy={titleId} className={style.sheet}>
        {isTrimming && duration ? (
          <TrimVideo
            {...{ address, duration, titleId }}
            onBack={() => setTrimming(false)}
            onSend={(range) => onChoose({ kind: 'trim', range })}
          />
        ) : (
          <>
            <h2 id={titleId} ref={takeFocus} tabIndex={-1}>
              {translate('This video is {size}. Videos can be up to {limit} MB.', {
                size: formatFileSize(file.size),
                limit: MAX_VIDEO_BYTES / 1024 / 1024,
              })}
            </h2>
            <div className={style.choices}>
              <Choice
                isMain={fits}
                disabled={!fits}
                icon={<Shrink />}
                title={translate('Send a smaller copy')}
                text={sizeOfCopy()}
                onClick={() => onChoose({ kind: 'smaller' })}
              />
              {duration && (
                <Choice
                  isMain={!fits}
                  icon={<Scissors />}
                  title={translate('Trim it')}
                  text={translate('Send only part of the video')}
                  onClick={() => setTrimming(true)}
                />
              )}
              {canLink && (
                <Choice
                  icon={<Link />}
                  title={translate('Send a download link instead')}
                  text={translate('Temporary link')}
                  onClick={() => onChoose({ kind: 'link' })}
                />
              )}
              <Choice icon={<X />} title={translate('Cancel')} onClick={cancel} />
            </div>
          </>
        )}
      </Modal>
    </BesidePage>
  );
}

/**
 * A choice without a text shows its title alone, as Cancel does.
 */
type ChoiceProps = {
  icon: ReactNode;
  title: string;
  text?: string;
  isMain?: boolean;
  disabled?: boolean;
  onClick: () => void;
};

/**
 * isMain is taken out because it only picks a class and is no attribute of a button. What remains,
 * disabled and onClick, goes to the element, and the type comes after it so that it stays
 * "button".
 */
const Choice = ({ icon, title, text, isMain = false, ...button }: ChoiceProps) => (
  <button {...button} type="button" className={classes(style.choice, isMain && style.main)}>
    {icon}
    <span>
      {title}
      {text && <small>{text}</small>}
    </span>
  </button>
);
