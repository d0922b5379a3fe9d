/** What features give to team chat. Each is found by its file; `public/in-chat.ts` tells what it can hold. */
import type { MessageCards } from '#shared/records/chat.ts';
import type { CardView, ConversationPanel, InChat } from './public/in-chat.ts';

export const features: readonly InChat[] = Object.values(
  import.meta.glob<InChat>('../*/in-chat.tsx', { eager: true, import: 'inChat' }),
);

type NamedView = [name: keyof MessageCards, view: CardView<never>];
export const cardViews = features.flatMap(({ cards = {} }) => Object.entries(cards) as NamedView[]);

export const messageMenu = features.flatMap((feature) => feature.messageMenu ?? []);

export const panels: readonly ConversationPanel[] = features.flatMap(({ panel }) => panel ?? []);
