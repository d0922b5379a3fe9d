/*
 * Gives the chat two time clock badges, whose shared module is imported only on demand.
 */
import type { InChat } from '#web/chat/public/in-chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

const timeTags = () => import('./time-tracker/time-clock-tag.tsx');

export const inChat: InChat = {
  HeadBadge: onDemand(async () => (await timeTags()).DirectMemberBadge),
  PersonBadge: onDemand(async () => (await timeTags()).TimeClockTag),
};
