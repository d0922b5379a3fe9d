import type { Examples } from '#server/core/testing.ts';
import { newSetId } from './quick-replies/outcomes.ts';

export const examples: Examples = { own: { '/quick-replies/:set': newSetId } };
