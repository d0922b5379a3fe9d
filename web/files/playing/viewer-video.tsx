/*
 * Takes a film from its stored record to a running player. Readiness gives the phase and the play
 * record, these give the server address, and that is turned into the media address the player
 * loads. Until the phase is 'play' and that address is there, a message or a file chip is shown
 * instead.
 */
import type { FileInfo } from '#shared/records/files.ts';
import { fileKind } from '#shared/vocabulary/files.ts';
import { useLocalFileUrl, useMediaUrl } from '#web/foundation/host/local-addresses.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { playUrl, posterUrl } from '../public/file-addresses.ts';
import { keptExtension } from '../public/kept-media.ts';
import { FileChip } from '../tiles/file-chip.tsx';
import { usePlayReadiness } from './play-readiness.ts';
import style from './video-player.module.css';
import { VideoPlayer } from './video-player.tsx';

/** A film that fills the viewer. */
export function ViewerVideo({ file }: { file: FileInfo }) {
  const { phase, play } = usePlayReadiness(file);
  const address = playUrl({ ...file, play });
  // Hooks must run on each render, so the condition sits in the argument: undefined stands for a
  // film that cannot play yet.
  const media = useMediaUrl(phase === 'play' ? address : undefined);
  const poster = useLocalFileUrl(play?.poster ? posterUrl(file) : undefined);
  if (phase !== 'play' || !media) {
    const text =
      phase === 'play'
        ? translate('Loading {name}…', { name: file.name })
        : translate('Getting it ready to play here…');
    return (
      <div className={style.message}>
        {phase === 'download' ? <FileChip file={file} /> : <Loading label={text} />}
      </div>
    );
  }
  // Keeping is asked for by the server address, not by `media`, and is skipped when there is no
  // extension for this kind of file.
  const extension = keptExtension(fileKind(file), play?.status === 'ready' && play.converted);
  return (
    <VideoPlayer
      key={media}
      src={media}
      poster={poster}
      name={file.name}
      onPlayedEnough={() => {
        // Kept or not, it has played.
        if (extension) nativeHost?.keepMedia(address, extension).catch(() => {});
      }}
    />
  );
}
