/*
 * Words a number of people: 1 gives "1 person", 0 "0 people".
 */
import { translate } from '#web/foundation/words.ts';

export const peopleCountText = (n: number): string =>
  n === 1 ? translate('1 person') : translate('{n} people', { n });
