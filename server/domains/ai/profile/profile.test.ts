/*
 * Plays one story against a test server and a made-up CRM: connect, save a profile, join, save
 * again, disconnect. The steps build on each other's state, so their order matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { now } from '#server/core/clock.ts';
import { outgoing } from '#server/core/outgoing.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeCrm } from '#server/outside/halvo-crm/testing.ts';
import type { QimoStatus } from '#shared/records/qimo.ts';
import type { SavedProfile } from '#shared/records/qimo-setup.ts';
import { EMPTY_PROFILE } from '#shared/vocabulary/qimo-setup.ts';

const server = openTestServer();
let stop: (() => void) | undefined;
// Looking for the CRM's Halvo Qimo and sending it the profile both go through `sendOut`, and the
// polls below wait for their results.
beforeAll(() => {
  stop = outgoing.start?.();
});
afterAll(() => stop?.());

test('an Owner joins the CRM’s Halvo Qimo, and from then on both have the newer profile', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  const ada = server.join(organizationId, 'Ada', 'admin');
  const crm = makeCrm();
  // Made before 'Ours' is saved, so it is not the newer one. That it still wins below shows that
  // joining skips the comparison of times.
  const theirs = { ...EMPTY_PROFILE, businessName: 'Theirs', updatedAt: now(), updatedBy: 'Nora' };
  const qimoId = crm.addQimo(theirs);
  const status = async () => (await ann.ask<QimoStatus>('GET', '/ketto-ai')).body;
  const profile = async () =>
    (await ann.ask<{ profile: SavedProfile | null }>('GET', '/ketto-ai/profile')).body.profile;
  const save = (businessName: string) =>
    ada.ask('PUT', '/ketto-ai/profile', { ...EMPTY_PROFILE, businessName });

  await ann.ask('PUT', '/crm-link', crm.link());
  await expect.poll(async () => (await status()).linkable).toBe(true);
  await save('Ours');
  expect(await profile()).toMatchObject({ businessName: 'Ours', updatedBy: 'Ada' });
  // Ada could save the profile, so she has the permission that this route asks for too; what stops
  // her is the check for the role of owner.
  expect((await ada.ask('POST', '/ketto-ai/link/join', {})).status).toBe(403);
  expect((await ann.ask('POST', '/ketto-ai/link/join', {})).status).toBe(204);
  expect(await status()).toMatchObject({ linked: ['halvo_crm'], linkable: false });
  expect(await profile()).toEqual(theirs);
  await save('Both');
  await expect.poll(() => crm.record('qimo', qimoId)?.profile?.businessName).toBe('Both');
  await ann.ask('DELETE', '/crm-link');
  expect(await status()).toMatchObject({ linked: [], linkable: false });
  // Disconnecting ends the sharing, but the profile last shared stays with the team.
  expect((await profile())?.businessName).toBe('Both');
});
