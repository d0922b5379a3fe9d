import type { PresentationJoin } from '#shared/records/presentations.ts';

/** What a member brings along from a card in chat, as the state of the navigation to `/p/{key}`. */
export type Handover = {
  name: string;
  /** They are in already. */
  join?: PresentationJoin;
  /** The path of the conversation that they came from. */
  back?: string;
};
