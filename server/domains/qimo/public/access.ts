/** For whom Halvo Qimo may work. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, name, run, sql, update } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import type { LiveChatAssistant } from '#shared/records/live-chat-assistant.ts';
import type { QimoStatus } from '#shared/records/qimo.ts';
import { QIMO_CONSENT_FIELD, QIMO_WORK_ERRORS } from '#shared/vocabulary/ai-settings.ts';
import { isSpent } from '../allowance.ts';
import { autoDraftsOf } from './auto-drafts.ts';
import { engineIsAvailable } from './engine.ts';

type Row = {
  enabled: number;
  enabledAt: string | null;
  enabledBy: string | null;
  autoDrafts: number;
  quickReplies: number;
  autoAssign: number;
  crm: 'offered' | 'joined' | null;
};

export function qimoStatus({ organizationId, membershipId }: Member): QimoStatus {
  const row = get<Row>(
    sql`select qimoSwitches.*, displayName as enabledBy from qimoSwitches
          left join memberships on memberships.id = enabledById left join users on users.id = userId
        where qimoSwitches.organizationId = ${organizationId}`,
  );
  return {
    enabled: row?.enabled === 1,
    available: engineIsAvailable(),
    problem: isSpent(organizationId) ? QIMO_WORK_ERRORS.spend_limit_reached : null,
    enabledAt: row?.enabledAt ?? null,
    enabledBy: row?.enabledBy ?? null,
    consented: hasConsented(membershipId),
    linked: row?.crm === 'joined' ? ['halvo_crm'] : [],
    linkable: row?.crm === 'offered',
    autoAssign: row?.autoAssign === 1,
    autoDrafts: row?.autoDrafts === 1,
    ...autoDraftsOf(organizationId),
    quickReplies: row?.quickReplies === 1,
  };
}

const hasConsented = (membershipId: string): boolean =>
  get(sql`select 1 from qimoConsents where membershipId = ${membershipId}`) !== undefined;

/** Part of a write. */
export function allowQimo(membershipId: string): void {
  run(sql`insert or ignore into qimoConsents (membershipId, givenAt) values (${membershipId}, ${now()})`);
}

export const crmQimoOf = (organizationId: string): Row['crm'] =>
  get<Pick<Row, 'crm'>>(sql`select crm from qimoSwitches where organizationId = ${organizationId}`)?.crm ??
  null;

/** Part of a write: whether the organization's CRM has a Halvo Qimo of its own, and shares it. */
export function noteCrmQimo(organizationId: string, crm: Row['crm']): void {
  run(sql`insert or ignore into qimoSwitches (organizationId) values (${organizationId})`);
  update('qimoSwitches', { crm }, sql`organizationId = ${organizationId}`);
  emit({ organizationId }, { type: 'settings' });
}

/** Whether it may answer the visitors of the organization's website, who are none of its people. */
export const liveChatAccess = (organizationId: string): LiveChatAssistant['access'] =>
  isQimoOn(organizationId) ? 'ok' : 'qimo_off';

/** Whether the person's pages offer what it does. */
export const hasQimo = ({ organizationId }: Member): boolean => isQimoOn(organizationId);

/** Whether the team may have it do something by itself. */
export const isQimoOn = (organizationId: string): boolean =>
  engineIsAvailable() &&
  get(sql`select 1 from qimoSwitches where organizationId = ${organizationId} and enabled`) !== undefined;

/** What it does for a team without being asked each time. */
export const isQimoDoing = (
  organizationId: string,
  what: 'autoDrafts' | 'autoAssign' | 'quickReplies',
): boolean =>
  isQimoOn(organizationId) &&
  get(sql`select 1 from qimoSwitches where organizationId = ${organizationId} and ${name(what)}`) !==
    undefined;

/** Before anything that the team has it do by itself. */
export function needQimoOn(organizationId: string): void {
  if (!isQimoOn(organizationId)) throw switchedOff();
}

export const switchedOff = () => new Refusal(409, 'switched_off', 'Halvo Qimo is switched off here.');

/** Before anything of a person goes to the AI engine. Pages ask whoever has not allowed it yet, and try again. */
export function needQimo({ organizationId, membershipId }: Member): void {
  needQimoOn(organizationId);
  if (hasConsented(membershipId)) return;
  throw forbidden('Halvo Qimo works for you once you have allowed it.', [QIMO_CONSENT_FIELD]);
}
