/**
 * Halvo Qimo works for a team once somebody in charge has switched it on, and for a person once they have allowed it.
 *
 * public/access.ts       `needQimo` begins every request that works for somebody
 * public/engine-task.ts  what the AI engine can be asked: `engineTask`
 * public/work.ts         `engineWork` is done however long it takes, also when the server stops in between
 * public/engine.ts       `askEngine` asks for what is over in seconds
 * allowance.ts           how much each organization may have done in a month
 */
import { now } from '#server/core/clock.ts';
import { get, insert, run, sql, update, write } from '#server/core/database.ts';
import { CAFE_LINDEN, demoTeam, MARLOW_FINCH, workday } from '#server/core/demo.ts';
import type { Domain } from '#server/core/domain.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { aiConsentRule, aiSwitchesRule } from '#shared/rules/ai-settings.ts';
import { qimoStatus } from './public/access.ts';
import { engineIsAvailable } from './public/engine.ts';
import { allWorked, goOnWorking, workTables } from './public/work.ts';

export const domain: Domain = {
  name: 'qimo',
  after: ['people'],
  notExported: ['qimoSwitches', 'qimoConsents', 'engineWork', 'engineUse'],
  tables: {
    'Halvo Qimo for teams and people': `
    create table qimoSwitches (
      organizationId text primary key references organizations on delete cascade,
      enabled integer not null default 0,
      enabledAt text,
      enabledById text references memberships,
      autoDrafts integer not null default 0,
      quickReplies integer not null default 0,
      autoAssign integer not null default 0
    ) strict, without rowid;
    create table qimoConsents (
      membershipId text primary key references memberships on delete cascade,
      givenAt text not null
    ) strict, without rowid;`,
    ...workTables,
  },
  start: goOnWorking,
  // What the engine is about to answer would be asked, and charged, once more.
  settled: allWorked,
  atEnd: {
    organization: ({ organizationId }) => {
      run(sql`delete from engineWork where organizationId = ${organizationId}`);
    },
  },
  demo: () => {
    for (const [company, owner] of [
      [MARLOW_FINCH, 'Nora'],
      [CAFE_LINDEN, 'Rosa'],
    ] as const) {
      const { organizationId, idOf } = demoTeam(company);
      insert('qimoSwitches', {
        organizationId,
        enabled: true,
        enabledAt: workday(40, '09:10'),
        enabledById: idOf(owner),
        quickReplies: true,
      });
    }
  },
  routes: [
    route('GET', '/ketto-ai', {}, ({ member }) => qimoStatus(member)),
    route('PATCH', '/ketto-ai', { can: 'varno.manage', body: aiSwitchesRule }, ({ member, body }) =>
      write(() => {
        const { organizationId, membershipId } = member;
        if (body.enabled && !engineIsAvailable()) {
          throw new Refusal(409, 'not_available', 'Halvo Qimo is not available on this Halvo Varno yet.');
        }
        const isOn = get(
          sql`select 1 from qimoSwitches where organizationId = ${organizationId} and enabled`,
        );
        run(sql`insert or ignore into qimoSwitches (organizationId) values (${organizationId})`);
        const begins = body.enabled && !isOn && { enabledAt: now(), enabledById: membershipId };
        update('qimoSwitches', { ...body, ...begins }, sql`organizationId = ${organizationId}`);
        emit({ organizationId }, { type: 'settings' });
        return qimoStatus(member);
      }),
    ),
    route('PUT', '/ketto-ai/consent', { can: 'everyone', body: aiConsentRule }, ({ member, body }) =>
      write(() => {
        const { membershipId } = member;
        if (body.agree) {
          run(
            sql`insert or ignore into qimoConsents (membershipId, givenAt) values (${membershipId}, ${now()})`,
          );
        } else run(sql`delete from qimoConsents where membershipId = ${membershipId}`);
        return qimoStatus(member);
      }),
    ),
  ],
};
