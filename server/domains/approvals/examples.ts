/*
 * Writes sample records for the routes that take an approval type or an approval in their path,
 * and returns the id to put there. The approval sample adds the request and its message in one
 * write under one id, because the rest of the domain finds either by the other's id.
 */
import { randomUUID } from 'node:crypto';
import { insert, write } from '#server/core/database.ts';
import { type Examples, makePerson } from '#server/core/testing.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { addApproval } from './asking.ts';

export const examples: Examples = {
  team: {
    '/approval-types/:type': ({ organizationId }) => {
      const id = randomUUID();
      const type = { name: 'Uniform', fields: '[]', approverIds: '[]', rule: 'any', attachments: false };
      write(() => insert('approvalTypes', { id, organizationId, ...type }));
      return id;
    },
    '/approvals/:approval': (person) => {
      const id = randomUUID();
      const approver = makePerson(person.organizationId, 'Cleo');
      const type = { kind: 'general', name: 'General' } as const;
      write(() => {
        addApproval(person, id, {
          type,
          title: 'New ladder',
          fields: [],
          approverIds: [approver.membershipId],
          rule: 'any',
        });
        // Requester and approver both belong to this private conversation, so the approver can
        // read what is asked.
        addMessage(makeConversation([person, approver], { private: true }), { id, text: 'New ladder' });
      });
      return id;
    },
  },
};
