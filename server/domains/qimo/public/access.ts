/** For whom Halvo Qimo may work. */
import type { Member } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import type { LiveChatAssistant } from '#shared/records/live-chat-assistant.ts';
import type { QimoStatus } from '#shared/records/qimo.ts';
import { QIMO_CONSENT_FIELD, QIMO_WORK_ERRORS } from '#shared/vocabulary/ai-settings.ts';
import { isSpent } from '../allowance.ts';
import { engineIsAvailable } from './engine.ts';

type Row = {
  enabled: number;
  enabledAt: string | null;
  enabledBy: string | null;
  autoDrafts: number;
  quickReplies: number;
  autoAssign: number;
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
    consented: get(sql`select 1 from qimoConsents where membershipId = ${membershipId}`) !== undefined,
    linked: [],
    linkable: false,
    autoAssign: row?.autoAssign === 1,
    autoDrafts: row?.autoDrafts === 1,
    autoDraftsPaused: null,
    draftsPerDay: 0,
    draftsToday: 0,
    quickReplies: row?.quickReplies === 1,
  };
}

/** Whether it may answer the visitors of the organization's website, who are none of its people. */
export const liveChatAccess = (organizationId: string): LiveChatAssistant['access'] =>
  isQimoOn(organizationId) ? 'ok' : 'qimo_off';

/** Whether the person's pages offer what it does. */
export function hasQimo(member: Member): boolean {
  const { available, enabled } = qimoStatus(member);
  return available && enabled;
}

/** Whether the team may have it do something by itself. */
export const isQimoOn = (organizationId: string): boolean =>
  engineIsAvailable() &&
  get(sql`select 1 from qimoSwitches where organizationId = ${organizationId} and enabled`) !== undefined;

/** Before anything that the team has it do by itself. */
export function needQimoOn(organizationId: string): void {
  if (!isQimoOn(organizationId)) throw switchedOff();
}

const switchedOff = () => new Refusal(409, 'switched_off', 'Halvo Qimo is switched off here.');

/** Before anything of a person goes to the AI engine. Pages ask whoever has not allowed it yet, and try again. */
export function needQimo(member: Member): void {
  const { available, enabled, consented } = qimoStatus(member);
  if (!available || !enabled) throw switchedOff();
  if (consented) return;
  throw forbidden('Halvo Qimo works for you once you have allowed it.', [QIMO_CONSENT_FIELD]);
}
