/**
 * What colleagues say to each other: channels, groups, direct conversations, notes to self and ticket discussions.
 *
 * public/         who reads a conversation and its messages, and who is in it (access.ts); `addMessage` puts any
 *                 message into a conversation; news.ts tells open pages
 * conversations/  conversations as a person sees them, with what they may do there; channels, their members, read marks
 *                 and notification levels
 * messages/       `postMessage` for what people write; message-records.ts: a message with everything that it carries;
 *                 threads, drafts, reactions, and what is sent later
 *                 forwarding, and tickets made from messages
 * search/         finds messages by parts of their words, and what was shared; reading.ts keeps the index
 * sidebar/        what people arrange for themselves: groups of channels, pinned people
 * addresses/      e-mail addresses of channels, and the mail server behind them
 * tags/           who is let in to a ticket because somebody tagged them under it
 */
import { sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { addressRoutes } from './addresses/address-routes.ts';
import { receiveChannelMail } from './addresses/receiver.ts';
import { chatCommands, commandRoutes } from './commands.ts';
import { attentionRoutes } from './conversations/attention.ts';
import { channelRoutes } from './conversations/channels.ts';
import { directRoutes } from './conversations/direct.ts';
import { beginDiscussion, discussionRoutes, eraseDiscussion } from './conversations/discussions.ts';
import { memberRoutes, tellOfLeaving } from './conversations/members.ts';
import { writeDemoChat } from './demo/conversations.ts';
import { addChatFiles } from './demo/files.ts';
import { gifRoutes } from './gifs.ts';
import { draftRoutes } from './messages/drafts.ts';
import { readableChatFiles, tellOfChatFile } from './messages/files.ts';
import { forwardingRoutes } from './messages/forwarding.ts';
import { messageChangeRoutes } from './messages/message-changes.ts';
import { messageTicketRoutes } from './messages/message-tickets.ts';
import { messageRoutes } from './messages/messages.ts';
import { postingRoutes } from './messages/posting.ts';
import { reactionRoutes } from './messages/reaction-routes.ts';
import { scheduledRoutes } from './messages/scheduled.ts';
import { threadRoutes } from './messages/threads.ts';
import { sidebarRoutes } from './public/sidebar.ts';
import { chatFileRoutes } from './search/chat-files.ts';
import { keepReading } from './search/reading.ts';
import { searchRoutes } from './search/search.ts';
import { groupRoutes } from './sidebar/groups.ts';
import { speedDialRoutes } from './sidebar/speed-dial.ts';
import { chatTables } from './tables.ts';
import { tagRoutes } from './tags/tag-routes.ts';

export const domain: Domain = {
  name: 'chat',
  after: ['tickets'],
  tables: chatTables,
  demo: writeDemoChat,
  demoFiles: addChatFiles,
  readableFiles: readableChatFiles,
  exports: {
    'Team chat': (organizationId) =>
      sql`select conversationId, conversations.name as channel, at, displayName as author, text
          from messages join conversations on conversations.id = conversationId
            left join memberships on memberships.id = authorId left join users on users.id = userId
          where messages.organizationId = ${organizationId}
          order by conversationId, seq`,
  },
  start: () => {
    const ends = [receiveChannelMail(), keepReading()];
    return () => {
      for (const end of ends) end();
    };
  },
  chatCommands,
  tellOfFile: tellOfChatFile,
  beginDiscussion,
  atEnd: {
    ticket: ({ ticketId }) => eraseDiscussion(ticketId),
    membership: ({ membershipId }) => tellOfLeaving(membershipId),
  },
  routes: [
    ...sidebarRoutes,
    ...groupRoutes,
    ...speedDialRoutes,
    ...channelRoutes,
    ...directRoutes,
    ...discussionRoutes,
    ...memberRoutes,
    ...attentionRoutes,
    ...messageRoutes,
    ...gifRoutes,
    ...postingRoutes,
    ...messageChangeRoutes,
    ...forwardingRoutes,
    ...searchRoutes,
    ...chatFileRoutes,
    ...messageTicketRoutes,
    ...reactionRoutes,
    ...threadRoutes,
    ...draftRoutes,
    ...scheduledRoutes,
    ...tagRoutes,
    ...commandRoutes,
    ...addressRoutes,
  ],
};
