export type ConversationKind = 'channel' | 'group' | 'direct' | 'ticket';
export type NotifyLevel = 'all' | 'mentions' | 'muted';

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
  guests: number;
  joined: boolean;
  archived: boolean;
  unread: number;
  lastReadSeq: number;
  lastMessageAt: string | null;
  notify: NotifyLevel;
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
  channels: Conversation[];
  direct: Conversation[];
  /** Absent when the organization does not use channel groups. */
  groups?: ChannelGroup[];
  /** `notifications`: new items in My work. */
  myWork: { notifications: number };
};

export type ChatMessage = {
  id: string;
  conversationId: string;
  /** Rises with each message of the conversation. */
  seq: number;
  /** The message whose thread this one answers in. */
  parentId: string | null;
  kind: 'text' | 'email' | 'system';
  at: string;
  author: ConversationMember | null;
  text: string;
};
