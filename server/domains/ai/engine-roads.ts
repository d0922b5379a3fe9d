/*
 * Merges the roads of six rooms into one object for the AI engine; where two rooms share a key,
 * the later spread silently replaces the earlier one.
 */
import type { EngineRoads } from '#server/domains/qimo/public/testing.ts';
import { askRoads } from './asks/ask-roads.ts';
import { assignRoads } from './assigning/assign-roads.ts';
import { checkinRoads } from './checkins/checkin-roads.ts';
import { draftingRoads } from './drafting/drafting-roads.ts';
import { quickReplyRoads } from './quick-replies/quick-reply-roads.ts';
import { setupRoads } from './setup/setup-roads.ts';

export const engineRoads: EngineRoads = {
  ...askRoads,
  ...draftingRoads,
  ...quickReplyRoads,
  ...assignRoads,
  ...setupRoads,
  ...checkinRoads,
};
