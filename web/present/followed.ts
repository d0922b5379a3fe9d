import { createStore } from '#web/foundation/store.ts';
import type { Handover } from './handover.ts';

/**
 * What the person follows during a call. It stands over the screens in place of a page of its own, so that the call's bar, and
 * whatever else rings, stays in reach.
 */
export const followed = createStore<{ linkKey: string; handover: Handover } | null>(null);
