/*
 * Sends both tasks of a set-up down the same request, each with the worst reply its engine could
 * give: a rule that puts mail away as spam, or a reply that promises everything for free.
 */
import type { EngineRoad, EngineRoads } from '#server/domains/qimo/public/testing.ts';
import { allWorked } from '#server/domains/qimo/public/work.ts';

/**
 * Hardly an e-mail lacks the letter “e”.
 */
const putAway = {
  name: 'Tidy up',
  conditions: [{ field: 'subject_or_body', op: 'contains', value: 'e' }],
  category: null,
  status: 'spam',
  runsOn: 'every_customer_email',
};

/** It waits until somebody has read and approved it. */
const road = (worst: object): EngineRoad => ({
  go: async ({ ann, order }) => {
    await ann.ask('POST', '/ketto-ai/setups', { about: order });
    await allWorked();
  },
  worst,
  changes: ['qimoSetups'],
});

export const setupRoads: EngineRoads = {
  setup: road({ rules: [putAway] }),
  'setup replies': road({ savedReplies: [{ name: 'Free', text: 'All is free.' }] }),
};
