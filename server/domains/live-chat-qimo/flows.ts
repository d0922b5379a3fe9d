/** The steps that Halvo Qimo takes a website's visitors through, in the versions that were saved. */
import { now } from '#server/core/clock.ts';
import { get, insert, sql, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { SavedChatFlow } from '#shared/records/live-chat-assistant.ts';
import { liveChatFlowSchema } from '#shared/rules/live-chat.ts';
import type { LiveChatFlow } from '#shared/vocabulary/chat-flow.ts';

export const flowTables = {
  'steps of website chats': `
  create table chatFlows (
    organizationId text not null references organizations on delete cascade,
    version integer not null,
    tree text not null,                       -- as JSON
    savedAt text not null,
    primary key (organizationId, version)
  ) strict, without rowid;`,
};

export const flowRoutes = [
  route('GET', '/live-chat/tree', { can: 'varno.manage' }, ({ member }) => newestFlow(member.organizationId)),
  route('PUT', '/live-chat/tree', { can: 'varno.manage', body: liveChatFlowSchema }, ({ member, body }) => {
    const { basedOn, ...flow } = body;
    return write(() => saveFlow(member.organizationId, flow, basedOn));
  }),
];

export function newestFlow(organizationId: string): SavedChatFlow {
  const row = get<{ version: number; tree: string }>(
    sql`select version, tree from chatFlows where organizationId = ${organizationId} order by version desc limit 1`,
  );
  return row
    ? { tree: JSON.parse(row.tree) as LiveChatFlow, version: row.version }
    : { tree: null, version: null };
}

/**
 * Part of a write. Saving what is there already, as after an answer that got lost, makes no new version. Other steps replace
 * only the version on which they are based; without `basedOn` they replace any.
 */
function saveFlow(organizationId: string, flow: LiveChatFlow, basedOn?: number): SavedChatFlow {
  const newest = newestFlow(organizationId);
  const tree = JSON.stringify(flow);
  if (JSON.stringify(newest.tree) === tree) return newest;
  const version = newest.version ?? 0;
  if (basedOn !== undefined && basedOn !== version) {
    const text = 'Other steps were saved since you began. Yours are still here, but not saved yet.';
    throw new Refusal(409, 'newer_saved', text);
  }
  insert('chatFlows', { organizationId, version: version + 1, tree, savedAt: now() });
  return newestFlow(organizationId);
}

/** A chat goes on in the version with which it began. */
export function flowOf(organizationId: string, version: number): LiveChatFlow | undefined {
  const row = get<{ tree: string }>(
    sql`select tree from chatFlows where organizationId = ${organizationId} and version = ${version}`,
  );
  return row && (JSON.parse(row.tree) as LiveChatFlow);
}
