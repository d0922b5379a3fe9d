import type { Member } from '#server/core/accounts.ts';
import { openDirect } from '../conversations/direct.ts';

/** Part of a write: the conversation of the person with one colleague. The first time, it begins here. */
export const directWith = (member: Member, membershipId: string): string =>
  openDirect(member, [membershipId]).id;
