/**
 * How a feature gives its pages and its parts of the frame to the shell, which finds them by their files:
 *
 *     web/<feature>/routes.tsx    export const routes: FeaturePages = { pages: […] };
 *     web/<feature>/frame.tsx     export const parts: FrameParts = { … };
 *
 * What is not there yet is simply not shown. Both files come with the first load, so give what is large by `import()`
 * or `onDemand`.
 */
import type { LucideIcon } from 'lucide-react';
import type { ComponentType, ReactNode } from 'react';
import type { ChannelGroup, ChatSidebar, Conversation } from '#shared/records/chat.ts';
import type { Me } from '#shared/records/me.ts';
import type { Permission } from '#shared/vocabulary/membership.ts';

export type FeaturePages = { pages?: readonly PageRoute[]; standalone?: readonly StandalonePage[] };

/** A page inside the frame, loaded when it is first opened. */
export type PageRoute = {
  /** Below `/app`: `tickets/:id`. */
  path: string;
  page: () => Promise<ComponentType>;
  /**
   * Asks for what the page shows first. When the app is opened at its address, this and the page itself are fetched before
   * it is known who is signed in. `params`: of the path.
   */
  ahead?: (params: Readonly<Record<string, string | undefined>>) => void;
  /** Fills the window and scrolls within itself, like a conversation or a board. */
  full?: boolean;
  /** Guests of an organization may open it too. */
  guests?: boolean;
  /**
   * Lists the page under Settings, in the sidebar and on phones. Not for those that `web/shell/settings-pages.ts` lists
   * already, with the name, order and icon that people know.
   */
  settings?: SettingsEntry;
};

export type SettingsEntry = {
  name: () => string;
  Icon: LucideIcon;
  /** Of the person, not of the organization: guests find it too. */
  personal?: boolean;
  /** Only for people who may do this. */
  can?: Permission;
  /** Shows the link, its child, while the page is there for this person. */
  Where?: ComponentType<{ children: ReactNode }>;
};

/** A page of its own, without the frame, which anyone may open. */
export type StandalonePage = {
  path: `/${string}`;
  page: () => Promise<ComponentType<Visitor>>;
  /**
   * `who`: wait until it is known who is signed in. `signIn`: only for signed-in people; `useMe` works there. `nothing`:
   * the page stands all alone, and nobody asks who is there.
   */
  needs?: 'who' | 'signIn' | 'nothing';
};

/** `me` is null for those who are not signed in, and while that is not known yet. */
export type Visitor = { me: Me | null; refresh: () => Promise<void> };

type Closable = { onClose: () => void };

/** The parts of the frame that features fill, under the names of their components and hooks. */
export type FrameParts = Partial<{
  // Mounted once beside the screens. Each decides itself when it shows.
  ReportProblemSheet: ComponentType;
  CallScreen: ComponentType;
  UpdatePrompt: ComponentType;
  /** Tells those who took a break together that it is over. */
  BreakReminder: ComponentType;
  /** The file that the person presents, whatever else they open. */
  PresenterHost: ComponentType;
  IncomingCall: ComponentType;
  CallWaiting: ComponentType;
  HeldCallBar: ComponentType;
  MeetingRecorderDialog: ComponentType;
  /** Asks whoever signs out while sound of a meeting waits on the device. `onThere`: it would ask from now on, if at all. */
  SoundQuestion: ComponentType<{ onThere: () => void }>;
  CallTextSheet: ComponentType;
  /** Sends what earlier pages could not. */
  UnsentMessages: ComponentType;
  UnsentTasks: ComponentType;
  /** Members only. */
  EmailComposeHost: ComponentType;
  /** Only while the app runs inside the CRM's page. */
  CrmHostBridge: ComponentType;

  // Above the screen, in this order.
  SupportBanner: ComponentType;
  /** Members only. */
  OneTimeCodesBar: ComponentType;
  LockScreenCallsBanner: ComponentType;

  // Dialogs that the frame opens.
  /** Every new number asks it to open; 0 is closed. `typedAhead`: what was typed before it was there. */
  JumpDialog: ComponentType<Closable & { open: number; typedAhead: string }>;
  ProfileSheet: ComponentType<Closable & { open: boolean }>;
  NewChannelDialog: ComponentType<Closable>;
  NewMessageDialog: ComponentType<Closable>;
  /** Without a group, a new one that starts with the channels of `preset`. */
  ChannelGroupEditor: ComponentType<
    Closable & { side: ChatSidebar; group?: ChannelGroup; preset?: readonly string[] }
  >;
  MoveToGroupDialog: ComponentType<
    Closable & { side: ChatSidebar; channelId: string; onNewGroup: () => void }
  >;

  // In the sidebar and on the phone's Home and You.
  SpeedDial: ComponentType<{ compact?: boolean }>;
  ScheduledNavLink: ComponentType<{ phone?: boolean }>;
  /** While the conversations load. */
  ChatLoading: ComponentType;
  ChannelGroupMenu: ComponentType<{
    group: ChannelGroup;
    first: boolean;
    last: boolean;
    onEdit: () => void;
    className?: string;
  }>;
  /** A list row that a swipe archives. */
  SwipeRow: ComponentType<{
    label: string;
    onArchive?: () => void;
    className?: string;
    children: ReactNode;
  }>;
  ClockInMenuItem: ComponentType<{ close: () => void }>;
  ClockInButton: ComponentType;
  /** The assistant's round button, in the corner of a wide window and on the phone's Home. The frame places it. */
  SibboLauncher: ComponentType<{ variant: 'corner' | 'fab' }>;
  /** What a guest of the organization sees at `/app`. */
  GuestHome: ComponentType;

  // Mounted once beside the frame.
  PopupManager: ComponentType;
  QimoConsentDialog: ComponentType;
  IntroLauncher: ComponentType;

  // Hooks. `web/shell/feature-hooks.ts` has what they answer until their feature is there.
  useArchiveForEveryone: (several?: (channelId: string) => Conversation | undefined) => ArchiveForEveryone;
  /** Loads the first messages of a conversation, so that it opens at once. */
  usePrefetchMessages: () => (conversationId: string) => void;
  useRememberRecentConversations: (side: ChatSidebar | undefined) => void;
  useVoiceAvailable: () => boolean;
  /** `agent`: whether the assistant may act for the person. */
  useSibboStatus: () => { data?: { agent: boolean } };
  /** `staff`: whether the person works for the maker's support. */
  useSupportRepMe: () => { data?: { staff: boolean } };
}>;

export type ArchiveForEveryone = {
  ask: (conversation: Conversation) => void;
  /** The question, to be rendered beside the list. */
  dialog: ReactNode;
  /** While several channels are being chosen. */
  picking: {
    ids: readonly string[];
    toggle: (conversation: Conversation) => void;
    done: () => void;
    archive: () => void;
  } | null;
};
