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
import { sql, update } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { addressRoutes } from './addresses/address-routes.ts';
import { receiveChannelMail } from './addresses/receiver.ts';
import { chatCommands, commandRoutes } from './commands.ts';
import { attentionRoutes } from './conversations/attention.ts';
import { channelRoutes } from './conversations/channels.ts';
import { directRoutes } from './conversations/direct.ts';
import { beginDiscussion, discussionRoutes, eraseDiscussion } from './conversations/discussions.ts';
import { leftChannels, leftConversations, returnToChat } from './conversations/left-conversations.ts';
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
import { readableConversation, readableConversations, readableMessages } from './public/access.ts';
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
  places: { chat: readableConversation },
  demo: writeDemoChat,
  demoFiles: addChatFiles,
  readableFiles: readableChatFiles,
  exports: {
    Conversations: (reader) =>
      sql`select id, kind, name, description, private, archived, createdAt,
            (select number from tickets where tickets.id = conversations.ticketId) as ticket,
            (select group_concat(${memberName(sql`membershipId`)}, ', ') from conversationMembers
              where conversationId = conversations.id) as people
          from conversations where ${readableConversations(reader)} order by kind, name, createdAt`,
    'Team chat': (reader) =>
      sql`select messages.id, conversationId as conversation, conversations.name as channel, parentId as inThreadOf, at,
            ${memberName(sql`authorId`)} as author, text, editedAt, deletedAt
          from conversations join messages on conversationId = conversations.id
          where messages.organizationId = ${reader.organizationId} and ${readableMessages(reader)}
          order by conversationId, seq`,
    'Chat files': (reader) =>
      sql`select messages.id as message, value as fileId from messages, json_each(fileIds)
          where messages.organizationId = ${reader.organizationId} and ${readableMessages(reader)}
          order by conversationId, seq`,
    'Chat reactions': (reader) =>
      sql`select messageId as message, written as reaction, ${memberName(sql`membershipId`)} as person, chatReactions.at
          from chatReactions join messages on messages.id = messageId
          where chatReactions.organizationId = ${reader.organizationId} and ${readableMessages(reader)}
          order by chatReactions.at`,
  },
  notExported: [
    // People's own.
    'savedMessages',
    'threadFollowers',
    'channelGroups',
    'groupedChannels',
    'pinnedPeople',
    'mentionRules',

    'chatDrafts',
    'sentDrafts',
    'scheduledMessages',
    // What stands in the messages themselves.
    'mentions',
    'messageCards',
    'messageLinks',
    'unreadMessages',
  ],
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
    // E-mails to channels find nobody.
    organization: ({ organizationId }) => {
      update(
        'conversations',
        { emailAddress: null },
        sql`organizationId = ${organizationId} and emailAddress is not null`,
      );
    },
  },
  leftWork: { channels: leftChannels, conversations: leftConversations },
  atReturn: returnToChat,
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
