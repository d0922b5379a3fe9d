import { type ReactNode, type Ref, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { FileInfo } from '#shared/records/files.ts';
import { fileKind } from '#shared/vocabulary/files.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useIsGuest } from '#web/foundation/me.tsx';
import { translate } from '#web/foundation/words.ts';
import { FileSign } from '../file-sign.tsx';
import { playUrl } from './file-addresses.ts';
import { FileChip } from './file-chip.tsx';
import { FileDownloadLink } from './file-download-link.tsx';
import { isConvertedVideo, isMediaFile, isPreviewableDocument, isSendingMedia } from './file-groups.ts';
import { FilePicture } from './file-picture.tsx';
import { useMediaUrl } from './local-addresses.ts';
import style from './message-files.module.css';
import { SendingTile } from './sending-tile.tsx';

type FilesProps = { files: readonly FileInfo[] };
type FileProps = { file: FileInfo };

/** The files under a message, or under a reply that waits to go. */
export function MessageFiles({ files }: FilesProps) {
  const isGuest = useIsGuest();
  if (files.length === 0) return null;
  const groups = Map.groupBy(files, (file) => groupOf(file, isGuest));
  const of = (group: FileGroup) => groups.get(group) ?? [];
  const [sending, media] = [of('sending'), of('media')];
  const chips = [...of('documents'), ...of('others'), ...of('videos')];
  return (
    <div className={style.files}>
      {sending.length > 0 && (
        <Tiles count={sending.length}>
          {sending.map((file) => (
            <SendingTile key={file.id} file={file} />
          ))}
        </Tiles>
      )}
      {media.length > 0 && <MediaGrid files={media} />}
      {chips.length > 0 && (
        <div className={style.chips}>
          {chips.map((file) => (
            <Chip key={file.id} file={file} />
          ))}
        </div>
      )}
    </div>
  );
}

type FileGroup = 'sending' | 'media' | 'documents' | 'videos' | 'others';

function groupOf(file: FileInfo, isGuest: boolean): FileGroup {
  if (isSendingMedia(file)) return 'sending';
  if (isMediaFile(file)) return 'media';
  if (isPreviewableDocument(file, isGuest)) return 'documents';
  return isConvertedVideo(file) ? 'videos' : 'others';
}

function Tiles({ count, label, children, ref }: TilesProps) {
  const layout = [style.one, style.two][count - 1] ?? style.many;
  return (
    <div ref={ref} role={label && 'group'} aria-label={label} className={classes(style.tiles, layout)}>
      {children}
    </div>
  );
}
type TilesProps = { count: number; label?: string; children: ReactNode; ref?: Ref<HTMLDivElement> };

const MEDIA_TILES_SHOWN = 6;

function MediaGrid({ files }: FilesProps) {
  const grid = useRef<HTMLDivElement>(null);
  const [showsAll, setShowsAll] = useState(false);
  const shown = showsAll ? files : files.slice(0, MEDIA_TILES_SHOWN);
  const more = files.length - shown.length;
  const label =
    files.length === 1
      ? translate('1 picture or video')
      : translate('{n} pictures and videos', { n: files.length });

  function showAll() {
    flushSync(() => setShowsAll(true));
    // The button has become the link of its picture.
    grid.current?.querySelectorAll('a')[MEDIA_TILES_SHOWN - 1]?.focus();
  }
  return (
    <Tiles ref={grid} count={shown.length} label={label}>
      {shown.map((file, index) =>
        more > 0 && index === shown.length - 1 ? (
          <button
            key={file.id}
            type="button"
            aria-label={file.name + translate(', and {n} more', { n: more })}
            onClick={showAll}
          >
            <Media file={file} />
            <span className={style.more}>+{more}</span>
          </button>
        ) : (
          <FileDownloadLink key={file.id} file={file}>
            <Media file={file} />
          </FileDownloadLink>
        ),
      )}
    </Tiles>
  );
}

function Media({ file }: FileProps) {
  if (file.viewable) return <FilePicture file={file} small loading="lazy" />;
  return (
    <span className={style.video}>
      <FileSign kind={fileKind(file)} />
      <small className={text.clip} dir="auto">
        {file.name}
      </small>
    </span>
  );
}

function Chip({ file }: FileProps) {
  const isSound = file.playable === 'audio' && file.scan !== 'pending' && !file.arriving;
  if (!isSound) return <FileChip file={file} />;
  return (
    <div className={style.sound}>
      <Player file={file} />
      <FileChip file={file} />
    </div>
  );
}

function Player({ file }: FileProps) {
  const address = useMediaUrl(playUrl(file));
  // oxlint-disable-next-line jsx-a11y/media-has-caption -- nobody has written down what is said
  return <audio controls preload="none" src={address} aria-label={file.name} />;
}
