/** For the assistant that takes notes of presentations. */
import type { Account } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import type { PresentationLive } from '#shared/records/presentations.ts';
import { memberIdentityPattern, presenterIdentity, sibboIdentity } from '#shared/vocabulary/presentations.ts';
import { presentationWhere } from '../presentations.ts';
import { comeIn, takeOut } from '../room.ts';
import { OVER } from '../states.ts';

export { tellOfAssistant } from '../room.ts';

type Presented = { id: string; organizationId: string };

/** For its presenter, also once it is over: what was said there may come late. */
export function presentedBy({ userId }: Account, id: string): Presented {
  const row = get<Presented>(
    sql`select presentations.id, presentations.organizationId from presentations join members on members.id = presenterId
        where presentations.id = ${id} and userId = ${userId}`,
  );
  if (!row) throw notFound(OVER);
  return row;
}

export const isPresented = (id: string): boolean => presentationWhere(sql`id = ${id}`) !== undefined;

/** The member who has this place in the room; undefined for guests. */
export function memberAt(identity: string, presenterId: string): string | undefined {
  if (identity === presenterIdentity) return presenterId;
  return memberIdentityPattern.test(identity) ? identity.slice(2) : undefined;
}

/** For a page of this server that listens in the presenter's place. */
export async function letAssistantIn(id: string): Promise<PresentationLive> {
  const live = await comeIn(id, { identity: sibboIdentity, name: 'Sibbo', sessionId: null });
  if (!live) throw new Error('There is no room.');
  return live;
}

/** Part of a write. */
export const takeAssistantOut = (id: string): void => takeOut([id], sibboIdentity);
