/**
 * Takes the pictures and films of the help pages anew, from the app as it was built last:
 *
 *   npm run help-pictures                         all of them
 *   npm run help-pictures -- create-channel t18   these
 */
import { readFileSync } from 'node:fs';
import { makeFilms } from './films.ts';
import { takePictures } from './pictures.ts';
import { openStage } from './stage.ts';

const wanted = process.argv.slice(2);
const areFilms = wanted.filter((id) => /^t\d+$/.test(id));
const arePictures = wanted.filter((id) => !/^t\d+$/.test(id));
const known = JSON.parse(readFileSync('app/www/help-films/manifest.json', 'utf8')) as {
  id: string;
  seconds: number;
}[];

const stage = await openStage();
try {
  if (wanted.length === 0 || arePictures.length > 0) await takePictures(stage, arePictures);
  if (wanted.length === 0 || areFilms.length > 0) {
    await makeFilms(stage, areFilms, new Map(known.map(({ id, seconds }) => [id, seconds])));
  }
} finally {
  await stage.end();
}
