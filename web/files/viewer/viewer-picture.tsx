/*
 * Shows one picture in up to three qualities, taking the sharpest that is loaded. Photos begin
 * with their thumbnail, then comes the normal view, and a JPEG that was zoomed gets its full view
 * as well. `useLoaded` fetches and decodes the larger ones out of sight, so the `img` changes its
 * address without a blank moment, and it keeps trying after a failure.
 */
import { useEffect, useState } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { fileKind } from '#shared/vocabulary/files.ts';
import { useLocalFileUrl } from '#web/foundation/host/local-addresses.ts';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { fileUrl, fullViewUrl, thumbUrl } from '../public/file-addresses.ts';
import style from './viewer.module.css';

type ViewerPictureProps = { file: FileInfo; isHere: boolean; isZoomed: boolean };

/** Photos are there at once, and become sharper as more of them arrives. */
export function ViewerPicture({ file, isHere, isZoomed }: ViewerPictureProps) {
  const kind = fileKind(file);
  const isPhoto = kind === 'jpeg' || kind === 'heic';
  const [isClose, setClose] = useState(false);
  // Set while rendering, so React renders again at once with the new value; `!isClose` keeps that
  // from looping. It never goes back: zooming out keeps the sharp picture.
  if (isHere && isZoomed && !isClose) setClose(true);

  // Hooks must run at each render, so an unwanted quality is asked for as `undefined` rather than
  // skipped.
  const small = useLocalFileUrl(isPhoto ? thumbUrl(file) : undefined);
  const view = useLoaded(useLocalFileUrl(fileUrl(file, true)));
  const full = useLoaded(useLocalFileUrl(kind === 'jpeg' && isClose ? fullViewUrl(file) : undefined));
  const [isSmallLost, setSmallLost] = useState(false);
  // Sharpest first. A thumbnail that broke is left out, so the spinner or the message can take its
  // place.
  const address = full.loaded ?? view.loaded ?? (isSmallLost ? undefined : small);
  // A failed view is told when there is nothing else to show; with a thumbnail on the screen the
  // new tries go on quietly.
  if (!address && view.hasFailed) {
    return (
      <p role="alert" className={style.message}>
        {translate('This file could not be opened. Download it instead.')}
      </p>
    );
  }
  if (!address) return <Spinner />;
  return (
    <img
      src={address}
      alt={isHere ? file.name : ''}
      draggable={false}
      onError={() => setSmallLost(true)}
      className={isPhoto ? style.photo : undefined}
    />
  );
}

const TRY_AGAIN_MS = 5000;

/** The address once its picture can be shown without a gap. */
function useLoaded(address: string | undefined): { loaded?: string; hasFailed: boolean } {
  // The picture is kept with it: the browser then shows the same one without asking the server again.
  const [answer, setAnswer] = useState<{ address: string; picture: HTMLImageElement; hasFailed: boolean }>();
  useEffect(() => {
    if (!address) return undefined;
    let isWanted = true;
    let timer: ReturnType<typeof setTimeout>;
    // Calls itself through the timer until one try succeeds or the address is dropped. A success
    // after a failure sets `hasFailed` back to false, and the message gives way to the picture.
    function load(address: string) {
      const picture = new Image();
      picture.src = address;
      const take = (hasFailed: boolean) => {
        // A decode cannot be called off, so one that ends after the cleanup is ignored here.
        // Otherwise it could overwrite a newer answer or start a timer that nobody clears.
        if (!isWanted) return;
        setAnswer({ address, picture, hasFailed });
        // The connection may come back.
        if (hasFailed) timer = setTimeout(load, TRY_AGAIN_MS, address);
      };
      picture.decode().then(
        () => take(false),
        () => take(true),
      );
    }
    load(address);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [address]);
  // The state outlives a change of address: until the new picture is decoded, `answer` still
  // belongs to the old one and must count as neither loaded nor failed.
  const isIt = answer !== undefined && answer.address === address;
  return { loaded: isIt && !answer.hasFailed ? address : undefined, hasFailed: isIt && answer.hasFailed };
}
