/*
 * Shows a film as a tile with its file chip, or as the chip and a note when it can only be
 * downloaded. usePlayReadiness asks the server again while a copy is pending, so the block changes
 * by itself. A click hands onPlay the file marked as playable, with the newest play information in
 * place of its own.
 */
import type { FileInfo } from '#shared/records/files.ts';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { FileChip } from '../tiles/file-chip.tsx';
import { Tiles } from '../tiles/tiles.tsx';
import { usePlayReadiness } from './play-readiness.ts';
import style from './video-tile.module.css';
import { VideoTile } from './video-tile.tsx';

type VideoFileBlockProps = { file: FileInfo; onPlay: (film: FileInfo) => void };

/** A film of which the server makes a copy that browsers can play. */
export function VideoFileBlock({ file, onPlay }: VideoFileBlockProps) {
  const { phase, play } = usePlayReadiness(file);
  const { name } = file;
  if (phase === 'download') {
    return (
      <div className={style.block}>
        <FileChip file={file} />
        <small className={text.muted}>{translate('This video can only be downloaded')}</small>
      </div>
    );
  }
  // Only play and pending are left here, so a button that is not ready stands disabled and its
  // label says that the film is being prepared.
  const isReady = phase === 'play';
  return (
    <div className={style.block}>
      <Tiles count={1}>
        <button
          type="button"
          disabled={!isReady}
          aria-label={
            isReady
              ? translate('Play {name}', { name })
              : translate('{name}, getting it ready to play', { name })
          }
          onClick={() => onPlay({ ...file, playable: 'video', play })}
        >
          <VideoTile file={file} phase={phase} play={play} />
        </button>
      </Tiles>
      <FileChip file={file} />
    </div>
  );
}
