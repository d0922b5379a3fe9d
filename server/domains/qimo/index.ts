/**
 * Halvo Qimo works for a team once somebody in charge has switched it on, and for a person once they have allowed it.
 *
 * public/access.ts       `needQimo` begins every request that works for somebody
 * public/engine-task.ts  what the AI engine can be asked: `engineTask`
 * public/switches.ts     somebody turns on and off what it does for the team
 * public/work.ts         `engineWork` is done however long it takes, also when the server stops in between
 * public/engine.ts       `askEngine` asks for what is over in seconds
 * public/auto-drafts.ts  how many drafts a day come by themselves
 * asking.ts              one question: engine-answers.ts reads what comes back, mending.ts puts it right, places.ts has it wait its turn
 * allowance.ts           how much each organization may have done in a month; its Owners choose
 */
import { insert, run, sql, update, write } from '#server/core/database.ts';
import { CAFE_LINDEN, demoTeam, MARLOW_FINCH, workday } from '#server/core/demo.ts';
import type { Domain } from '#server/core/domain.ts';
import { emit } from '#server/core/live-events.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { aiConsentRule, aiSwitchesRule, qimoLimitRule } from '#shared/rules/ai-settings.ts';
import { limitOf } from './allowance.ts';
import { allowQimo, qimoStatus } from './public/access.ts';
import { autoDraftTables } from './public/auto-drafts.ts';
import { turnSwitches } from './public/switches.ts';
import { allWorked, goOnWorking, workTables } from './public/work.ts';

export const domain: Domain = {
  name: 'qimo',
  after: ['people'],
  notExported: ['qimoSwitches', 'qimoConsents', 'engineWork', 'engineUse', 'autoDraftDays'],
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
    ...autoDraftTables,
    'its own limit, and the CRM’s Halvo Qimo': `
    alter table qimoSwitches add column monthlyTokens integer;      -- null: as many as usual
    alter table qimoSwitches add column crm text;                   -- offered, joined; null: it has none`,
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
        turnSwitches(member, body);
        return qimoStatus(member);
      }),
    ),
    route('GET', '/ketto-ai/limit', { can: 'varno.manage' }, ({ member }) => limitOf(member.organizationId)),
    route('PUT', '/ketto-ai/limit', { can: 'varno.manage', body: qimoLimitRule }, ({ member, body }) =>
      write(() => {
        const { organizationId, role } = member;
        if (role !== 'owner') throw forbidden('Only an Owner can change this.');
        const { mostTokens } = limitOf(organizationId);
        if ((body.monthlyTokens ?? 0) > mostTokens) {
          const most = `At most ${Math.floor(mostTokens / 1_000_000)} million here.`;
          throw new Refusal(422, 'invalid', most, ['monthlyTokens']);
        }
        run(sql`insert or ignore into qimoSwitches (organizationId) values (${organizationId})`);
        update('qimoSwitches', body, sql`organizationId = ${organizationId}`);
        emit({ organizationId }, { type: 'settings' });
        return limitOf(organizationId);
      }),
    ),
    route('PUT', '/ketto-ai/consent', { can: 'everyone', body: aiConsentRule }, ({ member, body }) =>
      write(() => {
        const { membershipId } = member;
        if (body.agree) allowQimo(membershipId);
        else run(sql`delete from qimoConsents where membershipId = ${membershipId}`);
        emit({ membershipIds: [membershipId] }, { type: 'settings' });
        return qimoStatus(member);
      }),
    ),
  ],
};
