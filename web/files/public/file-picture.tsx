/*
 * Draws images whose addresses go through `useLocalFileUrl`, which may have nothing to give yet.
 * `LocalPicture` sends just addresses under `/api/` that way, and `FilePicture` shows a
 * placeholder until there is an address.
 */
import type { ComponentProps } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { useLocalFileUrl } from '#web/foundation/host/local-addresses.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { fileUrl, thumbUrl } from './file-addresses.ts';
import style from './file-picture.module.css';

type PictureProps = Omit<ComponentProps<'img'>, 'src'>;

/** A picture of the server or of the page itself, wherever the page runs. */
export function LocalPicture({ address, alt = '', ...attributes }: PictureProps & { address: string }) {
  const isStored = address.startsWith('/api/');
  // Hooks must run at every render, so an address of the page itself is passed as `undefined`
  // instead of skipping the call.
  const local = useLocalFileUrl(isStored ? address : undefined);
  return <img {...attributes} alt={alt} src={isStored ? local : address} />;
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
  // The placeholder takes the caller's class as well, but none of the image's other attributes.
  if (!address) return <span className={classes(style.waiting, className)} />;
  return <img {...attributes} alt={alt} src={address} className={className} />;
}
