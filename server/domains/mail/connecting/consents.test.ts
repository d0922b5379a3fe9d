import { expect, test } from 'vitest';
import { openTestServer, type TestPerson } from '#server/core/testing.ts';
import { beginConsent } from './consents.ts';

const server = openTestServer();
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann');
const ben = server.join(organizationId, 'Ben');
const annElsewhere = server.join(server.organization(), 'Ann', 'staff', ann.userId);

test.each<[string, TestPerson & Pick<typeof ann, 'ask'>, object, string]>([
  ['who began it', ann, { code: '1' }, 'not_set_up'],
  ['somebody else', ben, { code: '1' }, 'wrong_person'],
  ['who began it, in another organization', annElsewhere, { code: '1' }, 'wrong_person'],
  ['who did not consent', ann, { error: 'access_denied' }, 'denied'],
])('a consent that %s finishes; it works once', async (_, who, answer, connectError) => {
  const state = beginConsent(ann);
  const finish = () => who.ask('POST', '/mail-connect/finish', { state, ...answer });
  expect((await finish()).body).toEqual({ connectError });
  expect((await finish()).body).toEqual({ connectError: 'expired' });
});
