/*
 * Checks the sorted country list and the lookup from time zone to country, which also understands
 * older zone names such as "Asia/Calcutta".
 */
import { expect, test } from 'vitest';
import { COUNTRIES, countryOfZone } from './zone-countries.ts';

test('every country with a time zone is there, and its zones under old names too', () => {
  expect(COUNTRIES).toHaveLength(247);
  expect(COUNTRIES).toEqual(COUNTRIES.toSorted());
  const zones = ['Europe/Simferopol', 'Antarctica/Macquarie', 'Asia/Calcutta', 'Europe/Kiev', 'GB', 'Navajo'];
  expect(zones.map(countryOfZone)).toEqual(['UA', 'AU', 'IN', 'UA', 'GB', 'US']);
  // A zone of no country gives undefined.
  expect(countryOfZone('Etc/UTC')).toBeUndefined();
});
