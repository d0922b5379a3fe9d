/*
 * Makes one stored draft and one waiting e-mail for tests that need a real id in the paths of
 * these routes. Each function writes its row straight into the table, in a new mailbox that is
 * open to the given member, and returns the row's id.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';

export const examples: Examples = {
  own: {
    '/emails/drafts/:draft': ({ organizationId, membershipId }) => {
      const id = randomUUID();
      const mailboxId = makeMailbox(organizationId, [{ membershipId }]);
      const content = JSON.stringify({ to: [], cc: [], bcc: [], subject: 'Your boiler', text: '' });
      const saved = { content, updatedById: membershipId, updatedAt: now() };
      write(() => insert('emailDrafts', { id, organizationId, mailboxId, ...saved }));
      return id;
    },
    '/emails/holds/:hold': ({ organizationId, membershipId }) => {
      const id = randomUUID();
      const email = { to: ['helen@mail.example'], cc: [], bcc: [], subject: 'Your boiler', text: 'Hello' };
      // The time is far ahead, so that the e-mail is still waiting whenever a test gets to it.
      // `clientKey` is the row's own id, which makes it unique.
      const waiting = { scheduled: true, sendAt: '2099-01-01T00:00:00.000Z', at: now(), clientKey: id };
      write(() =>
        insert('newEmails', {
          id,
          organizationId,
          mailboxId: makeMailbox(organizationId, [{ membershipId }]),
          authorId: membershipId,
          ...waiting,
          content: JSON.stringify({ ...email, fileIds: [], priority: 'normal', lockedDays: null }),
        }),
      );
      return id;
    },
  },
};
