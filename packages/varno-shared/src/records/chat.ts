import type { MentionChoice, NotifyLevel, Reaction } from '../vocabulary/chat.ts';
import type { FileInfo, TempLink } from './files.ts';
import type { NamedPerson } from './people.ts';

/** `ticket`: what the team says among itself about one ticket. */
export type ConversationKind = 'channel' | 'group' | 'direct' | 'ticket';

/** `developer`: works for the maker of Halvo Varno. */
export type ConversationMember = NamedPerson & { guest: boolean; developer: boolean };

/** A chat place as one person sees it. */
export type Conversation = {
  id: string;
  kind: ConversationKind;
  title: string;
  /** A channel's name as edited in its settings. */
  name: string | null;
  description: string | null;
  /** Only people who were added see it. */
  private: boolean;
  /** The person's notes to self: a direct conversation with nobody else. */
  self: boolean;
  /** Those of a channel come with its messages only: lists of channels leave them out. */
  members: ConversationMember[];
  memberCount: number;
  /** People from outside the company who can read it. */
  guests: number;
  joined: boolean;
  archived: boolean;
  /** Counted up to a thousand. */
  unread: number;
  lastReadSeq: number;
  lastMessageAt: string | null;
  notify: NotifyLevel;
  /** The level for everyone; `locked`: people cannot pick their own. */
  rule: { level: 'all' | 'mentions'; locked: boolean } | null;
  announceJoins: boolean;
  /** Mail sent there arrives as messages. */
  emailAddress: string | null;
  /** The ticket that is discussed. */
  ticket?: { id: string; number: number };
  /** The person was given it to read; they cannot write in it. */
  handedOver: boolean;
  /** Of a direct or group conversation: people who have left the organization since. */
  formerNames: string[];
  can: {
    /** In a channel that the person has not joined: once they have. */
    post: boolean;
    manage: boolean;
    rename: boolean;
    changeEmail: boolean;
    addMembers: boolean;
    removeMembers: boolean;
  };
};

/** POST /chat/conversations/:id/read: how far the person has read now. */
export type ReadMark = Pick<Conversation, 'lastReadSeq'>;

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

/** GET /chat/speed-dial: people whom one can message with one press. */
export type SpeedDialPerson = {
  membershipId: string;
  name: string;
  /** The person keeps them there; the others are suggestions. */
  pinned: boolean;
  /** What the two have said to each other so far. */
  conversationId: string | null;
};

/** A picture from the GIF service. */
export type ChatGif = {
  id: string;
  title: string;
  url: string;
  /** The same without movement. */
  still: string | null;
  width: number;
  height: number;
};

/** GET /chat/gifs: pages ask the GIF service themselves. */
export type GifSetup = {
  available: boolean;
  /** Address of the service, without a slash at its end. */
  api: string;
  appKey: string;
  /** What the service knows the person by. */
  customerId: string;
  contentFilter: string;
  /** Where the service keeps its pictures. */
  hosts: string[];
};

/** What a message answers, shown above it. */
export type MessageQuote = {
  id: string;
  seq: number;
  /** Null when nobody knows the name any more. */
  author: string | null;
  membershipId: string | null;
  /** One line of at most 140 characters. */
  snippet: string;
  kind: 'text' | 'voice' | 'file' | 'deleted';
  /** A picture, or a frame of the video. */
  thumb?: { fileId: string; video: boolean };
};

/** Everyone who reacted to a message in the same way. Without a name of its own, `reaction` is null. */
export type ChatReaction = {
  reaction: Reaction | null;
  emoji: string;
  count: number;
  mine: boolean;
  people: NamedPerson[];
};

/** GET /chat/reactions/usual: the emoji that the team takes most. */
export type UsualReactions = { reactions: string[] };

/** People who came to the channel, or to the organization (`team`). */
export type JoinedNote = {
  kind: 'team' | 'channel';
  people: NamedPerson[];
  /** Who added them; null when they came by themselves. */
  by: NamedPerson | null;
  canSayHi: boolean;
  saidHi: boolean;
};

/** A problem that somebody reported from one of the maker's apps. */
export type ReportNote = {
  by: { name: string; email: string };
  organization: { name: string };
  app: { platform: 'ios' | 'android' | 'web'; version: string | null; device: string | null };
  screen: string;
  /** The picture of the screen comes later, as the message's file. */
  screenshotPending: boolean;
};

/** Where a message stands that another was made from. Only readers who see it there are told. */
export type MessageSource = {
  conversationId: string;
  messageId: string /** Of the conversation. */;
  title: string;
};

/** The message that a ticket was made from. */
export type SourceNote = MessageSource & { author: string | null };

/** What somebody passed on from another conversation. */
export type ForwardedPart = {
  author: string | null;
  text: string;
  gif: ChatGif | null;
  from: MessageSource | null;
  /** When it was first said. */
  at: string;
};

/** What only some messages have. */
export type MessageExtras = {
  gif?: ChatGif;
  forwarded?: ForwardedPart;
  /** The connected app that posted it. */
  app?: { id: string; name: string };
  /** Who wrote it in the chat that it was brought over from. */
  importedAuthor?: string;
  /** Of kind `email`: it was sent to the channel's address. */
  email?: { from: string; fromName: string | null; subject: string };
  /** Of kind `system`, at most one of these four. */
  report?: ReportNote;
  /** Apps that stopped hearing the channel when it became private. */
  appsLeft?: readonly string[];
  joined?: JoinedNote;
  source?: SourceNote;
};

/**
 * What messages carry of other features. Each adds its card in a file of its own, as `ticket-card.ts` does; the server's
 * area gives it to messages under the same name, and the pages show it.
 */
// oxlint-disable-next-line typescript/no-empty-interface, typescript/no-empty-object-type -- others fill it
export interface MessageCards {}

export type ChatMessage = MessageExtras &
  Partial<MessageCards> & {
    id: string;
    conversationId: string;
    /** Rises with each message of the conversation. */
    seq: number;
    /** The first message of the thread that this one answers in. */
    parentId: string | null;
    kind: 'text' | 'email' | 'system';
    at: string;
    /** Null when nobody of the organization wrote it, or when they have left. */
    author: ConversationMember | null;
    /** Present on the reader's own messages: the key they were posted with. */
    clientKey?: string;
    text: string;
    mentions: NamedPerson[];
    /** The text only names the temporary links, for places that show nothing but text. */
    linkNote: boolean;
    edited: boolean;
    /** It keeps its place and its replies. */
    deleted: boolean;
    pinned: boolean;
    urgent: boolean;
    /** The reader keeps it for later. */
    saved: boolean;
    quote: MessageQuote | null;
    files: FileInfo[];
    links: TempLink[];
    /** In the order in which they came; absent where nobody reacted. */
    allReactions?: ChatReaction[];
    /** In place of these, from servers that know only reactions with names. */
    reactions?: (Omit<ChatReaction, 'reaction' | 'emoji'> & { reaction: Reaction })[];
    replyCount: number;
    lastReplyAt: string | null;
    can: { pin: boolean; edit: boolean; delete: boolean; makeTicket: boolean };
  };

/** A conversation, and a message, as lists outside of it tell of them. */
export type ConversationLine = Pick<Conversation, 'id' | 'kind' | 'title' | 'private' | 'ticket'>;
export type MessageLine = Pick<ChatMessage, 'id' | 'parentId' | 'kind' | 'at' | 'author' | 'text'> &
  Pick<MessageExtras, 'gif' | 'app' | 'importedAuthor' | 'email'> & {
    forwarded?: Pick<ForwardedPart, 'text' | 'gif'>;
    /** A ticket was shared without a word; null for those who do not see it. */
    sharedTicket?: { number: number | null };
    /** It shows the tasks of a meeting. */
    hasTasks?: true;
  };

/** One that somebody keeps or has searched for. */
export type PlacedMessage = MessageLine & { conversation: ConversationLine };

/** POST /chat/conversations/{id}/messages, with the names of people who were mentioned in it. */
export type SentMessage = ChatMessage & {
  /** They are not in the conversation, so they were not told. */
  notInConversation: string[];
  /** They were let into the ticket that the conversation is about. */
  accessGiven: string[];
};

/** GET /chat/conversations/{id}/messages: a stretch of the conversation without its threads, oldest first. */
export type MessagePage = {
  conversation: Conversation;
  messages: ChatMessage[];
  /** There are older ones. */
  hasMore: boolean;
  hasNewer: boolean;
};

/** GET /chat/messages/{id}/thread */
export type ChatThread = {
  conversation: Conversation;
  root: ChatMessage;
  /** Oldest first. */
  replies: ChatMessage[];
  /** The person hears of new replies. */
  following: boolean;
};

/** GET /search: the newest that were found, in the conversation or in its threads. */
export type FoundMessages = { messages: ChatMessage[] };

/** The message with which something was shared. */
export type SharedItem = {
  messageId: string;
  seq: number;
  parentId: string | null;
  at: string;
  by: string | null;
  text: string | null;
};
export type SharedFile = SharedItem & { file: FileInfo };
export type SharedLink = SharedItem & { url: string /** "example.com" */; domain: string };

/** GET /chat/conversations/{id}/files. `next` asks for the page after this one; `total` counts all pages. */
export type SharedFiles = { files: SharedFile[]; total: number; next?: string };
/** GET /chat/conversations/{id}/links. `totalCapped`: there may be more than were counted. */
export type SharedLinks = { links: SharedLink[]; total: number; totalCapped: boolean; next?: string };

/** GET /chat/files: those of all conversations that the person reads. `next` asks for the page after this one. */
export type ChatFiles = { files: ChatFile[]; next?: string };
export type ChatFile = {
  file: FileInfo;
  conversation: { id: string; title: string };
  /** Who posted it. */
  by: string | null;
};

/** GET /chat/drafts: what the person has typed but not sent. */
export type ChatDraft = {
  conversationId: string;
  /** The thread it is for. */
  parentId: string | null;
  text: string;
  /** Names this one text, from its first letter until it is sent: whoever goes on writing it keeps the key. */
  draftKey: string | null;
  updatedAt: string;
};

/** GET /chat/scheduled. Only its writer sees it; once it has gone, it is an ordinary message. */
export type ScheduledMessage = {
  id: string;
  conversationId: string;
  parentId: string | null;
  text: string;
  mentions: NamedPerson[];
  files: FileInfo[];
  links: TempLink[];
  sendAt: string;
  status: 'waiting' | 'sending' | 'failed' | 'sent';
  failReason: string | null;
};

/** GET /chat/conversations/{id}/mention-access, for the discussion of a ticket. */
export type MentionAccess = {
  /** People of the team who cannot see the ticket, with what the writer chose to do whenever they tag them. */
  outside: { membershipId: string; remembered: RememberedChoice | null }[];
  mailbox: { id: string; name: string } | null;
  /** What the writer may let others see. */
  canGiveTicket: boolean;
  canGiveMailbox: boolean;
};
type RememberedChoice = Exclude<MentionChoice, 'mailbox'>;

/** GET /me/mention-rules */
export type MentionRule = {
  mailbox: { id: string; name: string };
  person: NamedPerson;
  choice: RememberedChoice;
};

/** GET /chat/commands: what people run by typing "/" and the name. */
export type ChatCommand = {
  name: string;
  description: string;
  /** What to type behind the name. */
  usageHint: string | null;
  /** The connected app that answers it. */
  app: { name: string } | null;
};
