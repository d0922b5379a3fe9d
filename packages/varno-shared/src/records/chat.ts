import type { NotifyLevel } from '../vocabulary/chat.ts';

export type ConversationKind = 'channel' | 'group' | 'direct' | 'ticket';

/** `developer`: works for the maker of Halvo Varno. */
export type ConversationMember = { membershipId: string; name: string; guest: boolean; developer: boolean };

/** A chat place as one person sees it. */
export type Conversation = {
  id: string;
  kind: ConversationKind;
  title: string;
  /** A channel's name as edited in its settings. */
  name: string | null;
  description: string | null;
  private: boolean;
  /** The person's notes to self: a direct conversation with nobody else. */
  self: boolean;
  members: ConversationMember[];
  memberCount: number;
  /** People from outside the company who can read it. */
  guests: number;
  joined: boolean;
  archived: boolean;
  unread: number;
  lastReadSeq: number;
  lastMessageAt: string | null;
  notify: NotifyLevel;
  /** The level for everyone; `locked`: people cannot pick their own. */
  rule: { level: 'all' | 'mentions'; locked: boolean } | null;
  announceJoins: boolean;
  /** Mail sent there arrives as messages. */
  emailAddress: string | null;
  /** The person was given it to read; they cannot write in it. */
  handedOver: boolean;
  can: {
    post: boolean;
    manage: boolean;
    rename: boolean;
    changeEmail: boolean;
    addMembers: boolean;
    removeMembers: boolean;
  };
};

/** Channels that a person keeps together, in the order they chose. */
export type ChannelGroup = { id: string; name: string; conversationIds: string[] };

/** GET /chat/sidebar */
export type ChatSidebar = {
  /** The channels that the person has joined. */
  channels: Conversation[];
  /** Direct and group conversations, notes to self among them. */
  direct: Conversation[];
  /** Absent where channels cannot be grouped. */
  groups?: ChannelGroup[];
  /** `notifications`: new items in My work. */
  myWork: { notifications: number };
};

export type ChatMessage = {
  id: string;
  conversationId: string;
  /** Rises with each message of the conversation. */
  seq: number;
  /** The first message of the thread that this one answers in. */
  parentId: string | null;
  kind: 'text' | 'email' | 'system';
  at: string;
  /** Null when nobody of the organization wrote it. */
  author: ConversationMember | null;
  text: string;
  mentions: { membershipId: string; name: string }[];
  edited: boolean;
  /** It keeps its place and its replies. */
  deleted: boolean;
  pinned: boolean;
  urgent: boolean;
  replyCount: number;
  lastReplyAt: string | null;
};

/** POST /chat/conversations/{id}/messages, with the names of people who were mentioned in it. */
export type SentMessage = ChatMessage & {
  /** They are not in the conversation, so they were not told. */
  notInConversation: string[];
  /** They were let into the ticket that the conversation is about. */
  accessGiven: string[];
};
