/** Whether a film plays here already: the server makes a copy of those that browsers cannot play. */
import { useQuery } from '@tanstack/react-query';
import type { FileInfo, PlayInfo } from '#shared/records/files.ts';
import { fileKind, VIDEO_KINDS } from '#shared/vocabulary/files.ts';
import { isConvertedVideo } from '../public/file-groups.ts';
import { playInfoQuery } from '../queries.ts';

/** `download`: it will never play here. */
export type PlayPhase = 'play' | 'pending' | 'download';
type Play = FileInfo['play'];

const PLAY_POLL_MS = 3000;
/** Whoever waits for longer than ten minutes need not know to the second. */
const QUICK_POLLS = 200;
const SLOW_POLL_MS = 30_000;

export function playPhase(file: FileInfo, info?: PlayInfo): PlayPhase {
  const play = playOf(file, info);
  if (!isConvertedVideo(file)) {
    // Phones film in ways of their own: some of these need a copy too, and some browsers play them all the same.
    return play?.status === 'pending' ? 'pending' : 'play';
  }
  if (info?.available === false) return 'download';
  if (play?.status === 'ready' && play.converted) return 'play';
  return !play || play.status === 'pending' ? 'pending' : 'download';
}

/** What is known last. A copy that is there stays there. */
const playOf = (file: FileInfo, info?: PlayInfo): Play =>
  file.play?.status === 'ready' ? file.play : (info?.play ?? file.play);

const needsPlayPoll = (file: FileInfo, info?: PlayInfo): boolean =>
  VIDEO_KINDS.includes(fileKind(file)) &&
  file.scan !== 'pending' &&
  !file.arriving &&
  playPhase(file, info) === 'pending';

export function usePlayReadiness(file: FileInfo): { phase: PlayPhase; play: Play } {
  const { data } = useQuery({
    ...playInfoQuery(file.id),
    enabled: ({ state }) => needsPlayPoll(file, state.data),
    staleTime: 0,
    // Lost answers change nothing: it goes on asking. Nobody waits on a page that is hidden.
    refetchInterval: ({ state }) => (state.dataUpdateCount < QUICK_POLLS ? PLAY_POLL_MS : SLOW_POLL_MS),
  });
  return { phase: playPhase(file, data), play: playOf(file, data) };
}
