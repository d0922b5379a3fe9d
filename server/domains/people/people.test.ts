import { expect, test } from 'vitest';
import { openTestServer } from '#server/core/testing.ts';
import type { MyLanguage } from '#shared/records/me.ts';

const server = openTestServer();

test('a device’s language is kept for letters, but stays no choice of the person’s', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const language = async () => (await ann.ask<MyLanguage>('GET', '/me/language')).body.language;
  await ann.ask('PUT', '/me/language', { language: 'de', followsDevice: true });
  expect(await language()).toBeNull();
  await ann.ask('PUT', '/me/language', { language: 'fr' });
  expect(await language()).toBe('fr');
});
