import { type ComponentProps, useEffect, useState } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { onComeBack } from '#web/foundation/come-back.ts';
import { useLocalFileUrl } from '#web/foundation/host/local-addresses.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { untilNextTry } from '#web/foundation/next-try.ts';
import { fileUrl, thumbUrl } from '../public/file-addresses.ts';
import style from './file-picture.module.css';

type PictureProps = Omit<ComponentProps<'img'>, 'src'>;

/** A picture of the server or of the page itself, wherever the page runs. */
export function LocalPicture({ address, alt = '', ...attributes }: PictureProps & { address: string }) {
  const isStored = address.startsWith('/api/');
  const local = useLocalFileUrl(isStored ? address : undefined);
  return <LastingPicture {...attributes} alt={alt} src={isStored ? local : address} />;
}

/** The picture of a `viewable` file. */
export function FilePicture({
  file,
  small = false,
  className,
  alt = '',
  ...attributes
}: PictureProps & { file: FileInfo; small?: boolean }) {
  const address = useLocalFileUrl(small ? thumbUrl(file) : fileUrl(file, true));
  if (!address) return <span className={classes(style.waiting, className)} />;
  return <LastingPicture {...attributes} alt={alt} src={address} className={className} />;
}

/** About two minutes. After that, only new hope for a connection is worth another try. */
const TIMED_TRIES = 8;

/** The browser asks for a picture once, and whoever scrolled through a tunnel would see gaps from then on. */
function LastingPicture({ alt, ...attributes }: PictureProps & { src: string | undefined }) {
  const [tries, setTries] = useState(0);
  const [isLost, setLost] = useState(false);
  useEffect(() => {
    if (!isLost) return undefined;
    const leaving = new AbortController();
    const { signal } = leaving;
    const tryAgain = () => {
      if (signal.aborted) return;
      setLost(false);
      setTries(tries + 1);
    };
    if (tries < TIMED_TRIES) void untilNextTry(tries, { signal }).then(tryAgain);
    else onComeBack(tryAgain, signal);
    return () => leaving.abort();
  }, [isLost, tries]);
  return <img key={tries} {...attributes} alt={alt} onError={() => setLost(true)} />;
}
