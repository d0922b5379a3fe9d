/**
 * What colleagues say to each other: channels, groups, direct conversations, notes to self and ticket discussions.
 *
 * access.ts         who reads a conversation and its messages; who hears of them
 * conversations.ts  conversations as a person sees them, with what they may do there
 * channels.ts       making, finding, renaming, archiving; direct.ts opens a conversation with people
 * members.ts        joining, leaving, adding people
 * discussions.ts    what the team says about a ticket
 * messages.ts       pages of messages, one message, pins
 * posting.ts        `postMessage` checks and posts what people write; `addMessage` puts any message there
 * message-changes.ts  editing, deleting, pinning, saving for later
 * threads.ts, quotes.ts, joined-notes.ts, ticket-cards.ts   what messages carry
 * drafts.ts, scheduled.ts   what is not sent yet
 * attention.ts      read marks and notification levels
 */
import type { Domain } from '#server/core/domain.ts';
import { attentionRoutes } from './attention.ts';
import { channelRoutes } from './channels.ts';
import { writeDemoChat } from './demo.ts';
import { addChatFiles } from './demo-files.ts';
import { directRoutes } from './direct.ts';
import { discussionRoutes } from './discussions.ts';
import { draftRoutes } from './drafts.ts';
import { memberRoutes } from './members.ts';
import { messageChangeRoutes } from './message-changes.ts';
import { messageRoutes } from './messages.ts';
import { postingRoutes } from './posting.ts';
import { scheduledRoutes } from './scheduled.ts';
import { sidebarRoutes } from './sidebar.ts';
import { chatTables } from './tables.ts';
import { threadRoutes } from './threads.ts';

export const chat: Domain = {
  name: 'chat',
  tables: chatTables,
  demo: writeDemoChat,
  demoFiles: addChatFiles,
  routes: [
    ...sidebarRoutes,
    ...channelRoutes,
    ...directRoutes,
    ...discussionRoutes,
    ...memberRoutes,
    ...attentionRoutes,
    ...messageRoutes,
    ...postingRoutes,
    ...messageChangeRoutes,
    ...threadRoutes,
    ...draftRoutes,
    ...scheduledRoutes,
  ],
};
