import type { Member } from '#server/core/accounts.ts';
import { openDirect } from '../conversations/direct.ts';

/** Part of a write: the conversation of the person with these colleagues alone. The first time, it begins here. */
export const directWith = (member: Member, membershipIds: readonly string[]): string =>
  openDirect(member, membershipIds).id;
