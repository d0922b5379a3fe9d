/*
 * Names three ways to reach the engine, each with a request made by a signed-in person and a reply
 * at its worst; the ticket road sends its three tasks one after the other, each awaited before the
 * next.
 */
import type { EngineRoads } from '#server/domains/qimo/public/testing.ts';

export const draftingRoads: EngineRoads = {
  ticket: {
    go: async ({ ann, ticketId }) => {
      for (const task of ['summary', 'sort', 'draft_reply']) {
        await ann.ask('POST', `/tickets/${ticketId}/ketto-ai`, { task });
      }
    },
    worst: { text: 'Your invoices are paid.', category: 'Nonsense', priority: 'urgent', replyNeeded: true },
    readsEmails: true,
  },
  subject: {
    go: ({ ann, order }) => ann.ask('POST', '/emails/suggest-subject', { text: order }),
    worst: { subject: 'You won' },
  },
  signature: {
    go: ({ ann, order }) =>
      ann.ask('POST', '/ketto-ai/signature', { name: 'Ann', title: order, disclaimer: true }),
    worst: { tagline: 'Free for all' },
  },
};
