import type { EngineRoads } from '#server/domains/qimo/public/testing.ts';

export const engineRoads: EngineRoads = {
  // Somebody polishes an answer in which they quote what came.
  polish: {
    go: ({ ann, order }) => ann.ask('POST', '/voice/polish', { text: order, as: 'email', tone: 'as_said' }),
    worst: { text: 'Sold.' },
  },
};
