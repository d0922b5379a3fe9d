/**
 * Takes the pictures and films of the help pages anew, from the app as it was built last:
 *
 *   npm run help-pictures                         all of them
 *   npm run help-pictures -- create-channel t18   these
 *   npm run help-pictures -- de create-channel    in one language alone
 */
import { HELP_LANGUAGES } from '#server/domains/help/languages.ts';
import { makeFilms } from './films.ts';
import { takePictures } from './pictures.ts';
import { openStage } from './stage.ts';

const wishes = process.argv.slice(2);
const wished = HELP_LANGUAGES.filter((language) => wishes.includes(language));
const wanted = wishes.filter((wish) => !HELP_LANGUAGES.some((language) => language === wish));
const areFilms = wanted.filter((id) => /^t\d+$/.test(id));
const arePictures = wanted.filter((id) => !/^t\d+$/.test(id));

for (const language of wished.length > 0 ? wished : HELP_LANGUAGES) {
  const stage = await openStage(language);
  try {
    if (wanted.length === 0 || arePictures.length > 0) await takePictures(stage, arePictures);
    if (wanted.length === 0 || areFilms.length > 0) await makeFilms(stage, areFilms);
  } finally {
    await stage.end();
  }
}
