import type { PlacedMessage } from './chat.ts';
import type { TicketLine } from './tickets.ts';

/** GET /search without a conversation: the latest of each that the person may see. */
export type SearchResults = { tickets: TicketLine[]; messages: PlacedMessage[] };
