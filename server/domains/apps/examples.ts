/*
 * Makes sample rows for the routes of apps, one maker for each path with an id in it. Each maker
 * puts a row straight into its table, in the organization of the person it is given, and returns
 * the new id to fill the path. Those below an app get the app's id from the path before them, so
 * the app has to be made first.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insertUnchecked, write } from '#server/core/database.ts';
import type { Examples, TestPerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';

/**
 * `columns` comes last and would win over the id and the organization set here.
 */
const made = (table: string, person: TestPerson, columns: object): string => {
  const id = randomUUID();
  write(() => insertUnchecked(table, { id, organizationId: person.organizationId, ...columns }));
  return id;
};

export const examples: Examples = {
  own: {
    '/chat/command-answers/:answer': (person) => {
      const { membershipId } = person;
      // The late answer needs a real conversation that the person is in, as well as their
      // membership.
      const conversationId = makeConversation([person]);
      const words = { app: 'CRM', text: 'Bob is a lead.', at: now() };
      return made('lateAnswers', person, { membershipId, conversationId, ...words });
    },
  },
  team: {
    '/apps/:app': (person) => made('apps', person, { name: 'CRM', createdAt: now(), sealedSecret: '' }),
    '/apps/:app/webhooks/:webhook': (person, { app }) => {
      const place = { appId: app, conversationId: makeConversation([person]) };
      return made('appWebhooks', person, { ...place, secretHash: '', createdAt: now() });
    },
    '/apps/:app/commands/:command': (person, { app }) => {
      const words = { description: 'Look up a lead', url: 'https://example.com' };
      // A random part in the name keeps several examples in one organization from clashing, since
      // command names are unique there.
      return made('appCommands', person, { appId: app, name: `lead-${randomUUID()}`, ...words });
    },
  },
};
