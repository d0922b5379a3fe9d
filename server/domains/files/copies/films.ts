import { join, resolve } from 'node:path';
import { all, get, insert, sql, update, write } from '#server/core/database.ts';
import { shownPicture } from '#server/core/files/pictures.ts';
import { hasProgram, runProgram } from '#server/core/files/programs.ts';
import { contentOf, pathOf, type StoredFile, withTemporaryFolder } from '#server/core/files.ts';
import { note, onceThereIsRoom } from '#server/core/no-room.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { AUDIO_KINDS, type FileKind, VIDEO_KINDS } from '#shared/vocabulary/files.ts';
import { filmFacts } from './film-facts.ts';
import { copyOf, keepCopy } from './kept-copies.ts';
import { askForCopy, copyMaker, type MakingState } from './making.ts';

const POSTER_PIXELS = 960;
/** Only for what never ends: a busy computer takes its time. */
const POSTER_MS = 10 * 60_000;
const PROBE_MS = 60_000;
const FILM_MS = HOUR_MS;
/** A small file may hold huge pictures. The largest cameras stay below this. */
const MOST_PIXELS = 50_000_000;

/** Finds out what is inside of a film or a sound, and has a picture of it made, and a copy to play where one is needed. */
export async function lookIntoFilm(file: StoredFile): Promise<void> {
  const known = () => get(sql`select 1 from films where fileId = ${file.id}`) !== undefined;
  const facts = (!known() && (await filmFacts(pathOf(file.id)))) || NO_FILM;
  const canMake = await hasProgram('ffmpeg');
  write(() => {
    if (!known()) insert('films', { fileId: file.id, ...facts });
    const film = get(sql`select 1 from films where fileId = ${file.id} and hasPictures`);
    if (film && canMake) askForCopy(copy, file.id);
  });
}

const NO_FILM = { format: '', hasPictures: false, needsCopy: false, durationMs: null };

const copy = copyMaker({
  name: 'film',
  program: 'ffmpeg',
  without: 'Films that browsers cannot play can only be downloaded: ffmpeg is not installed.',
  askForLeft: () => {
    const left = all<{ fileId: string }>(
      sql`select fileId from films
          where hasPictures and fileId not in (select fileId from fileCopies where copy = 'film')`,
    );
    void note(() => {
      for (const { fileId } of left) askForCopy(copy, fileId);
    });
  },
  make: (file, signal) =>
    withTemporaryFolder(async (folder) => {
      const facts = get<{ format: string; needsCopy: number }>(
        sql`select * from films where fileId = ${file.id}`,
      );
      if (!facts) return;
      const running = { signal, folder };
      const run = (most: number, ...parameters: string[]) =>
        runProgram('ffmpeg', [...READING, ...inputOf(file, facts.format), ...parameters], {
          most,
          ...running,
        });
      const colours = (await isBright(inputOf(file, facts.format), running).catch(() => false))
        ? `,${USUAL_COLOURS}`
        : '';

      // The server may have been stopped between the two.
      if (!copyOf(file.id, 'poster')) {
        const still = join(folder, 'still.png');
        await run(POSTER_MS, ...stillWith(colours), still);
        const poster = await shownPicture(still, POSTER_PIXELS);
        const keep = () => poster && keepCopy(file, 'poster', { ...poster, content: [poster.content] });
        await onceThereIsRoom(keep);
      }
      if (!facts.needsCopy) return;
      const film = join(folder, 'film.mp4');
      await run(FILM_MS, ...playableWith(colours), film);
      const made = await filmFacts(film);
      await onceThereIsRoom(() => keepCopy(file, 'film', { kind: 'mp4', content: contentOf(film) }));
      await note(() => update('films', { durationMs: made?.durationMs }, sql`fileId = ${file.id}`));
    }),
});

/**
 * The format is given: left to guess, the program would also follow what merely names other files and addresses, as lists
 * of films do.
 */
const inputOf = ({ id }: StoredFile, format: string): string[] => [
  ...words(`-protocol_whitelist file -f ${format} -i`),
  `file:${resolve(pathOf(id))}`,
];

const words = (text: string) => text.split(' ');
const READING = words(`-nostdin -v error -threads 2 -max_pixels ${MOST_PIXELS}`);

/** Phones film in more light than usual screens have (HDR). Taken as it is, that would be pale. */
async function isBright(
  input: readonly string[],
  running: { signal: AbortSignal; folder: string },
): Promise<boolean> {
  if (!(await hasProgram('ffprobe'))) return false;
  const parts: Uint8Array[] = [];
  const asked = words('-v error -select_streams v:0 -show_entries stream=color_transfer -of csv=p=0');
  await runProgram('ffprobe', [...asked, ...input], {
    most: PROBE_MS,
    take: (bytes) => parts.push(bytes),
    ...running,
  });
  return /arib-std-b67|smpte2084/.test(Buffer.concat(parts).toString());
}

/** White paper stays white, and what is brighter than that keeps its shades. */
const USUAL_COLOURS =
  'zscale=t=linear:npl=203,format=gbrpf32le,zscale=p=bt709,tonemap=mobius:desat=0,zscale=t=bt709:m=bt709:r=tv,format=yuv420p';

const within = (side: number) =>
  `scale='min(${side},iw)':'min(${side},ih)':force_original_aspect_ratio=decrease:force_divisible_by=2`;

/** The picture that tells most among the first ones, which are often black. All of them are in memory, so they are small by then. */
const stillWith = (colours: string) =>
  words(`-map 0:v:0 -vf ${within(POSTER_PIXELS)},thumbnail=50${colours} -frames:v 1 -c:v png -f image2`);

/** What every browser plays, beginning before all of it is there, at most as large as a usual screen. */
const playableWith = (colours: string) =>
  words(
    `-map 0:v:0 -map 0:a:0? -map_metadata -1
  -vf ${within(1920)}${colours}
  -c:v libx264 -preset veryfast -crf 23 -pix_fmt yuv420p -threads 2
  -c:a aac -b:a 128k -ac 2 -movflags +faststart -f mp4`.replaceAll(/\s+/g, ' '),
  );

/** What the database knows of a film; nulls before anybody has looked into it. */
export type FilmRow = {
  format: string | null;
  needsCopy: number | null;
  durationMs: number | null;
  filmState: MakingState | null;
};

/** How a file plays. `copies`: the names of those that there are. */
export function playingOf(
  kind: FileKind,
  { format, needsCopy, durationMs, filmState }: FilmRow,
  copies: readonly string[],
): Pick<FileInfo, 'container' | 'playable' | 'play'> {
  const isFilm = VIDEO_KINDS.includes(kind);
  const length = durationMs === null ? {} : { durationMs };
  if (AUDIO_KINDS.includes(kind)) {
    const play = { status: 'ready', converted: false, poster: false, ...length } as const;
    return { playable: 'audio', ...(durationMs !== null && { play }) };
  }
  if (!isFilm || format === '') return {};
  const isPlain = kind === 'mp4' || kind === 'mov';
  const converted = copies.includes('film');
  const isReady = converted || (needsCopy === null ? isPlain : !needsCopy);
  const status = isReady ? 'ready' : filmState === 'waiting' ? 'pending' : 'failed';
  const inside = KINDS_IN[format ?? ''] ?? [kind];
  return {
    ...(!inside.includes(kind) && { container: inside[0] }),
    // Some browsers play what phones film as it is.
    ...((isReady || isPlain) && { playable: 'video' }),
    ...((isReady || filmState !== null) && {
      play: { status, converted, poster: copies.includes('poster'), ...length },
    }),
  };
}

const KINDS_IN: Partial<Record<string, readonly FileKind[]>> = {
  mov: ['mp4', 'mov'],
  matroska: ['mkv', 'webm'],
  avi: ['avi'],
  asf: ['wmv'],
  flv: ['flv'],
  mpeg: ['mpeg'],
  mpegts: ['mpeg'],
  mpegvideo: ['mpeg'],
};
