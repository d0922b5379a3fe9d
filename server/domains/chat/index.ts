/**
 * What colleagues say to each other: channels, groups, direct conversations, notes to self and ticket discussions.
 *
 * access.ts           who reads a conversation and its messages, and who is in it
 * conversations.ts    conversations as a person sees them, with what they may do there
 * channels.ts         making, finding, changing and archiving channels; members.ts who is in them
 * direct.ts           the conversation with certain people; discussions.ts the one about a ticket
 * attention.ts        read marks and notification levels
 *
 * messages.ts         pages of messages, single ones and pins
 * message-records.ts  a message with everything that it carries: quotes.ts, joined-notes.ts, ticket-cards.ts, files
 * posting.ts          `postMessage` for what people write; `addMessage` puts any message into a conversation
 * message-changes.ts  editing, deleting, pinning, saving for later
 * threads.ts          replies, and who follows them
 * drafts.ts           what is typed but not sent; scheduled.ts what goes later
 * news.ts             tells open pages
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

export const domain: Domain = {
  name: 'chat',
  after: ['tickets'],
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
