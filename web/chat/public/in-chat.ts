/**
 * How a feature adds to team chat, which finds it by its file:
 *
 *     web/<feature>/in-chat.tsx    export const inChat: InChat = { cards: { … }, … };
 *
 * The file comes with the first load, so give components through `onDemand`.
 */
import type { ComponentType, ReactNode } from 'react';
import type { ChatCommand, ChatMessage, Conversation, MessageCards } from '#shared/records/chat.ts';
import type { LiveEvent } from '#shared/records/live-events.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import type { TicketCard } from '#shared/records/ticket-card.ts';
import type { Word } from '#shared/words.ts';
import type { JumpTarget } from '../data/jump-target.ts';
import type { RowConversation } from '../rows/row-conversation.ts';

export type InChat = {
  /** By their names in `MessageCards`. */
  cards?: { [Name in keyof MessageCards]?: CardView<MessageCards[Name]> };
  /** Further entries of a message's menu. */
  messageMenu?: readonly MessageMenuEntry[];
  /** What people run by typing "/" and the name. The server lists it too: `chatCommands` of an area's `domain`. */
  commands?: Readonly<Record<string, Command>>;

  // Parts of a conversation's screen. Each decides itself when it shows.
  /** A button in the head. */
  HeadButton?: ComponentType<OfConversation>;
  /** Behind who somebody is, in the head of a direct conversation. */
  HeadBadge?: ComponentType<OfConversation>;
  /** Behind somebody's name, in the list of a conversation's people. */
  PersonBadge?: ComponentType<{ membershipId: string }>;
  /** Under the head, while something of the conversation goes on. */
  Bar?: ComponentType<OfConversation>;
  /** A section at the end of the panel about the conversation. */
  AboutSection?: ComponentType<OfConversation>;
  panel?: ConversationPanel;
};

export type OfConversation = { conversation: Conversation };
export type OfMessage = { message: ChatMessage; conversation: RowConversation };

export type CardView<Card> = {
  /**
   * `text`: in place of the text, like polls, calls and games; of several the first counts. `message`: between the text
   * and the files, like tickets and forwarded messages. `foot`: at the end, also when the message was deleted, like
   * reactions.
   */
  place: 'text' | 'message' | 'foot';
  /** Whether the card shows something else after an event. Events of its message need not be named. */
  isChangedBy?: (card: Card, event: LiveEvent) => boolean;
  /** Messages are shown once the code of their cards is there, so that no row grows afterwards. */
  Card: ((props: CardProps<Card>) => ReactNode) & { preload?: () => Promise<void> };
};

export type CardProps<Card> = OfMessage & {
  card: Card;
  /** Shows beside the conversation what the team says about a ticket. Absent where there is no room for it. */
  onOpenDiscussion?: ((ticket: TicketCard) => void) | undefined;
};

export type MessageMenuEntry = {
  icon: ReactNode;
  label: Word;
  isOn: (message: ChatMessage, conversation: RowConversation) => boolean;
  /** Guests do not have it. */
  membersOnly?: true;
} & (
  | {
      /** Does it at once, and answers what the person is told. A failure is told as it stands. */
      act: (message: ChatMessage) => Promise<string | void>;
    }
  | {
      /** Shown once the entry was pressed, until it closes itself. */
      Dialog: ComponentType<OfMessage & { onClose: () => void }>;
    }
);

/** A panel beside the conversation. A button in the head and an entry in the conversation's menu open it. */
export type ConversationPanel = {
  /** In the address: `?find=1`. */
  name: string;
  icon: ReactNode;
  label: Word;
  /** Stands in a `ChatSidePanel`. */
  Panel: ComponentType<
    OfConversation & {
      onClose: () => void;
      onJump: (target: JumpTarget) => void;
      onOpenThread: (rootId: string, replyId?: string) => void;
    }
  > & { preload?: () => Promise<void> };
};

export type Command = {
  icon: ReactNode;
  /** Absent where it can be used everywhere. */
  isUsable?: (place: OfConversation & { inThread: boolean }) => boolean;
  /** It takes no words: picked from the list, it runs at once. */
  isShort?: true;
} & (
  | {
      /** A failure is told to the writer, who gets their words back. */
      run: (given: CommandInput) => CommandResult | Promise<CommandResult>;
    }
  | {
      /** Why the person may not, in a sentence; nothing when they may. */
      whyNot?: () => Promise<string | undefined>;
      /** Opens with what was typed behind the name. */
      Dialog: ComponentType<OfConversation & { text: string; onClose: () => void }>;
    }
);

export type CommandInput = OfConversation & {
  /** Behind the name. */
  text: string;
  /** Whom one can name, and those of them who were picked from the list. */
  people: readonly NamedPerson[];
  tagged: readonly NamedPerson[];
  /** The commands that can be used here. */
  commands: readonly ChatCommand[];
  /** Sends a message. */
  say: (text: string) => void;
};

/** What the writer sees of it: a toast, with a way back where words would be lost, a note above the text box, another page. */
export type CommandResult = {
  toast?: string;
  undo?: (() => Promise<unknown>) | undefined;
  note?: ReactNode;
  leadsTo?: string;
} | void;
