/**
 * The pictures and films of the app. `scripts/help-pictures/` makes them; their lists stand beside them, and those made in another
 * language in a folder of its name.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { HelpShot, TutorialList, TutorialVideo } from '#shared/records/help.ts';
import { forHelpLanguages, type HelpLanguage } from './languages.ts';

type Titles = Readonly<Record<HelpLanguage, string>>;

const www = join(import.meta.dirname, '../../../app/www');
const readList = <Entry>(folder: string): Entry[] =>
  JSON.parse(readFileSync(join(www, folder, 'manifest.json'), 'utf8')) as Entry[];

const shots = readList<{ id: string; title: Titles }>('help-shots');
const films = readList<{ id: string; series: Titles; title: Titles; seconds: number }>('help-films');

const material = forHelpLanguages((language) => {
  /** Whether there is one in this language; else people see the English one. */
  const madeIn = (folder: string, file: string): HelpLanguage =>
    existsSync(join(www, folder, language, file)) ? language : 'en';
  const placeIn = (folder: string, made: HelpLanguage) =>
    made === 'en' ? `/${folder}` : `/${folder}/${made}`;

  const ownShots = shots.map(({ id, title }): [string, HelpShot] => {
    const address = `${placeIn('help-shots', madeIn('help-shots', `${id}-desktop.png`))}/${id}`;
    // The articles tell the steps in their own words.
    const own = { id, title: title[language], steps: [] };
    return [id, { ...own, desktop: `${address}-desktop.png`, phone: `${address}-phone.png` }];
  });
  const ownFilms = films.map(({ id, title, seconds }): [string, TutorialVideo] => {
    const made = madeIn('help-films', `${id}.mp4`);
    const address = `${placeIn('help-films', made)}/${id}`;
    const files = { poster: `${address}.jpg`, src: `${address}.mp4`, captions: `${address}.vtt` };
    return [id, { id, title: title[language], seconds, ...files, language: made }];
  });
  const videos = new Map(ownFilms);
  const series = [...Map.groupBy(films, ({ series }) => series.en)].map(([name, its]) => ({
    id: name.toLowerCase().replaceAll(/\W+/g, '-'),
    title: its[0]?.series[language] ?? name,
    videos: its.flatMap(({ id }) => videos.get(id) ?? []),
  }));
  return { shots: new Map(ownShots), videos, tutorials: { series } };
});

/** Those of the ids that are there. */
export const shotsOf = (ids: readonly string[], language: HelpLanguage): HelpShot[] =>
  ids.flatMap((id) => material[language].shots.get(id) ?? []);
export const videosOf = (ids: readonly string[], language: HelpLanguage): TutorialVideo[] =>
  ids.flatMap((id) => material[language].videos.get(id) ?? []);

export const tutorialsIn = (language: HelpLanguage): TutorialList => material[language].tutorials;
