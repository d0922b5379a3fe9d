/** Who sees a mailbox that is being added. */
import type { MailboxAccess } from '#shared/vocabulary/mailboxes.ts';

export type AccessChoice = {
  who: 'me' | 'some' | 'team';
  /** The people ticked besides oneself. */
  membershipIds: readonly string[];
};

export const defaultNewAccess: AccessChoice = { who: 'me', membershipIds: [] };

/** Whoever adds it is always among those chosen. */
export const accessPayload = ({
  who,
  membershipIds,
}: AccessChoice): { access: MailboxAccess; membershipIds: string[] } => ({
  access: who === 'team' ? 'team' : 'chosen',
  membershipIds: who === 'some' ? [...membershipIds] : [],
});
