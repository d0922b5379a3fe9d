/** Makes conversations for tests: a channel unless told otherwise. */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, type Value, write } from '#server/core/database.ts';

type Columns = Record<string, Value>;

export function makeConversation(
  members: readonly { membershipId: string; organizationId: string }[],
  conversation: Columns = {},
  membership: Columns = {},
): string {
  const id = randomUUID();
  const organizationId = members[0]?.organizationId;
  write(() => {
    // Columns from the caller win over these defaults. An id should not be among them, since the
    // member rows and the returned value use the one made above.
    insert('conversations', { id, organizationId, kind: 'channel', createdAt: now(), ...conversation });
    for (const { membershipId } of members) {
      const member = { conversationId: id, membershipId, organizationId, joinedAt: now() };
      // The same extra columns go to every member, and win over the defaults too.
      insert('conversationMembers', { ...member, ...membership });
    }
  });
  return id;
}
