/** The pictures and films of the app. `scripts/help-pictures/` makes them; their lists stand beside them. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { HelpShot, TutorialList, TutorialVideo } from '#shared/records/help.ts';

const readList = <Entry>(folder: string): Entry[] =>
  JSON.parse(
    readFileSync(join(import.meta.dirname, '../../../app/www', folder, 'manifest.json'), 'utf8'),
  ) as Entry[];

const shots = new Map(
  readList<{ id: string; title: string; steps?: string[] }>('help-shots').map(
    ({ id, title, steps = [] }): [string, HelpShot] => [
      id,
      {
        id,
        title,
        // Where the articles do not tell them in their own words.
        steps,
        desktop: `/help-shots/${id}-desktop.png`,
        phone: `/help-shots/${id}-phone.png`,
      },
    ],
  ),
);

const films = readList<{ series: string; id: string; title: string; seconds: number }>('help-films');

const videos = new Map(
  films.map(({ id, title, seconds }): [string, TutorialVideo] => {
    const address = `/help-films/${id}`;
    return [
      id,
      { id, title, seconds, poster: `${address}.jpg`, src: `${address}.mp4`, captions: `${address}.vtt` },
    ];
  }),
);

/** Those of the ids that are there. */
export const shotsOf = (ids: readonly string[]): HelpShot[] => ids.flatMap((id) => shots.get(id) ?? []);
export const videosOf = (ids: readonly string[]): TutorialVideo[] =>
  ids.flatMap((id) => videos.get(id) ?? []);

export const tutorials: TutorialList = {
  series: [...Map.groupBy(films, ({ series }) => series)].map(([title, its]) => ({
    id: title.toLowerCase().replaceAll(/\W+/g, '-'),
    title,
    videos: videosOf(its.map(({ id }) => id)),
  })),
};
