/*
 * Draws a film's tile from values the caller passes in: a still picture, the container label if
 * there is one, a waiting notice or a play sign, and the length once known. Nothing here starts
 * playback or works out the phase. A tile for which Still finds no picture keeps its signs and
 * labels.
 */
import { Play } from 'lucide-react';
import type { FileInfo } from '#shared/records/files.ts';
import { videoContainerLabel } from '#shared/vocabulary/files.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { playUrl, posterUrl } from '../public/file-addresses.ts';
import { LocalPicture } from '../tiles/file-picture.tsx';
import type { PlayPhase } from './play-readiness.ts';
import { durationText } from './times.ts';
import style from './video-tile.module.css';

type VideoTileProps = { file: FileInfo; phase: PlayPhase; play: FileInfo['play'] };

/** What the tile of a film shows. */
export function VideoTile({ file, phase, play }: VideoTileProps) {
  const label = videoContainerLabel(file);
  return (
    <span className={style.tile}>
      <Still {...{ file, phase, play }} />
      {label && <small className={style.kind}>{label}</small>}
      {phase === 'pending' ? (
        <span role="status" className={style.waiting}>
          <Spinner />
          {translate('Getting it ready to play here…')}
        </span>
      ) : (
        <Play className={style.play} />
      )}
      {play?.durationMs !== undefined && (
        <small className={style.length}>{durationText(play.durationMs)}</small>
      )}
    </span>
  );
}

function Still({ file, phase, play }: VideoTileProps) {
  if (play?.poster) return <LocalPicture address={posterUrl(file)} loading="lazy" />;
  // Without a poster the film itself supplies the still, but only outside a native host and once
  // the phase is 'play'. It is muted, out of the tab order and asked to preload just metadata, so
  // it acts as a picture.
  if (nativeHost || phase !== 'play') return null;
  // Its first frame.
  return (
    <video src={`${playUrl({ ...file, play })}#t=0.1`} muted playsInline preload="metadata" tabIndex={-1} />
  );
}
