/*
 * Sorts the files of a message into groups and draws each group in its own way: tiles for media on
 * their way, a grid for pictures and films, chips for documents and the rest, and blocks for
 * videos of the converted kinds. `groupOf` gives each file exactly one group. Media and documents
 * share one viewer list, and a press opens the viewer at the file's place in it. Further buttons
 * come from `fileParts` and appear when a feature provides them.
 */
import { useEffect } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { translate } from '#web/foundation/words.ts';
import { fileParts } from '../features.ts';
import { usePlayReadiness } from '../playing/play-readiness.ts';
import { VideoFileBlock } from '../playing/video-file-block.tsx';
import { VideoTile } from '../playing/video-tile.tsx';
import { VoiceNotePlayer } from '../playing/voice-note-player.tsx';
import { EmailTheseButton } from '../saving/email-these-button.tsx';
import { SaveAllButton } from '../saving/save-all-button.tsx';
import { SendingTile } from '../sending/sending-tile.tsx';
import { FileChip } from '../tiles/file-chip.tsx';
import { FilePicture } from '../tiles/file-picture.tsx';
import { Tiles } from '../tiles/tiles.tsx';
import {
  isConvertedVideo,
  isMediaFile,
  isPreviewableDocument,
  isScan,
  isSendingMedia,
  isVavadoDocument,
} from './file-groups.ts';
import { preparePages, prepareViewer } from './file-viewer.tsx';
import style from './message-files.module.css';
import { useFileViewer } from './viewer-place.tsx';

type FilesProps = { files: readonly FileInfo[] };
type FileProps = { file: FileInfo };

/** The files under a message, or under a reply that waits to go. */
export function MessageFiles({ files }: FilesProps) {
  const isGuest = useIsGuest();
  const viewer = useFileViewer();
  // The hooks above must run before this return, so that their number stays the same when the
  // files come or go.
  if (files.length === 0) return null;
  const groups = Map.groupBy(files, (file) => groupOf(file, isGuest));
  // `Map.groupBy` makes no entry for a group without files, hence the empty list. Within a group
  // the files keep their order.
  const of = (group: FileGroup) => groups.get(group) ?? [];
  const [sending, media, documents] = [of('sending'), of('media'), of('documents')];
  const viewable = [...media, ...documents];
  // `start` is a place in `viewable`. Media lead that list, so the grid can pass its own tile
  // place, while a document is looked up: after two pictures, the first document opens at 2.
  const open = (start: number) => viewer.open({ files: viewable, start });
  const chips = [...documents, ...of('others')];
  const { FileAllInCrmButton } = fileParts;
  return (
    <div className={style.files}>
      {sending.length > 0 && (
        <Tiles count={sending.length}>
          {sending.map((file) => (
            <SendingTile key={file.id} file={file} />
          ))}
        </Tiles>
      )}
      {media.length > 0 && <MediaGrid files={media} onOpen={open} />}
      {chips.length > 0 && (
        <div className={style.chips}>
          {chips.map((file) =>
            documents.includes(file) ? (
              <Document key={file.id} file={file} onOpen={() => open(viewable.indexOf(file))} />
            ) : (
              <Other key={file.id} file={file} />
            ),
          )}
        </div>
      )}
      {of('videos').map((file) => (
        <VideoFileBlock
          key={file.id}
          file={file}
          onPlay={(film) => viewer.open({ files: [film], start: 0 })}
        />
      ))}
      {FileAllInCrmButton && <FileAllInCrmButton files={files} />}
      {viewer.viewer}
    </div>
  );
}

type FileGroup = 'sending' | 'media' | 'documents' | 'videos' | 'others';

/**
 * The first test that holds wins. A file that already plays as video is `media`, even if its kind
 * is one that gets converted. A video of such a kind whose scan is pending stays a chip among
 * `others` until the scan is through.
 */
function groupOf(file: FileInfo, isGuest: boolean): FileGroup {
  if (isSendingMedia(file)) return 'sending';
  if (isMediaFile(file)) return 'media';
  if (isPreviewableDocument(file, isGuest)) return 'documents';
  return isConvertedVideo(file) && file.scan !== 'pending' ? 'videos' : 'others';
}

const MEDIA_TILES_SHOWN = 6;

function MediaGrid({ files, onOpen }: FilesProps & { onOpen: (place: number) => void }) {
  const shown = files.slice(0, MEDIA_TILES_SHOWN);
  const more = files.length - shown.length;
  const label =
    files.length === 1
      ? translate('1 picture or video')
      : translate('{n} pictures and videos', { n: files.length });
  const { CrmMediaList } = fileParts;
  // The effect hands on the function that `prepareViewer` returns, so a grid that goes within the
  // first second calls off the early fetch.
  useEffect(prepareViewer, []);
  return (
    <>
      <Tiles count={shown.length} label={label}>
        {shown.map((file, place) => {
          const { name, playable } = file;
          // The last tile still shows and opens its own file. With 9 files, the sixth tile carries
          // `+3`, and the viewer reaches those three because it gets the full list.
          const isLast = more > 0 && place === shown.length - 1;
          const action =
            playable === 'video' ? translate('Play {name}', { name }) : translate('Open {name}', { name });
          return (
            <button
              key={file.id}
              type="button"
              aria-label={isLast ? action + translate(', and {n} more', { n: more }) : action}
              onClick={() => onOpen(place)}
            >
              {playable === 'video' ? <Film file={file} /> : <FilePicture file={file} small loading="lazy" />}
              {isScan(file) && (
                <small className={style.pages}>{translate('{n} pages', { n: file.pages ?? 1 })}</small>
              )}
              {isLast && <span className={style.more} dir="ltr">{`+${more}`}</span>}
            </button>
          );
        })}
      </Tiles>
      <div className={style.actions}>
        {files.length > 1 && <SaveAllButton files={files} />}
        <EmailTheseButton files={files} />
        {CrmMediaList && <CrmMediaList files={files} />}
      </div>
    </>
  );
}

/**
 * A component of its own, so that `usePlayReadiness` runs for films alone without being a
 * conditional hook in the grid's loop.
 */
const Film = ({ file }: FileProps) => <VideoTile file={file} {...usePlayReadiness(file)} />;

function Document({ file, onOpen }: FileProps & { onOpen: () => void }) {
  const { PresentButton } = fileParts;
  // Pointing at the chip again costs little, since a module that has been imported is not loaded
  // twice.
  return (
    <span className={style.document} onPointerEnter={preparePages}>
      <FileChip file={file} onOpen={onOpen} />
      <InCrm file={file} />
      {PresentButton && isVavadoDocument(file) && <PresentButton file={file} inChat />}
    </span>
  );
}

/**
 * Without a `CrmFileChip` this yields `undefined`, which React draws as nothing.
 */
const InCrm = ({ file }: FileProps) => fileParts.CrmFileChip && <fileParts.CrmFileChip file={file} />;

function Other({ file }: FileProps) {
  // The player needs a sound that has fully arrived and is past its scan. Until then the sound is
  // a chip like other files.
  const isSound = file.playable === 'audio' && file.scan !== 'pending' && !file.arriving;
  if (!isSound) {
    return (
      <span className={style.document}>
        <FileChip file={file} />
        <InCrm file={file} />
      </span>
    );
  }
  return (
    <div className={style.sound}>
      <VoiceNotePlayer file={file} />
      <FileChip file={file} />
    </div>
  );
}
