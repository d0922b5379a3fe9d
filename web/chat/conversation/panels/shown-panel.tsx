/*
 * Chooses which panel to render beside a conversation and passes it the callbacks it needs. A
 * visible ticket discussion wins over the panel asked for; after that come thread, about and the
 * panels of other features. It keeps no state, so the caller decides what is open.
 */
import type { Conversation } from '#shared/records/chat.ts';
import type { TicketCard } from '#shared/records/ticket-card.ts';
import type { OpenSettings } from '../../channels/settings-dialogs.tsx';
import type { JumpTarget } from '../../data/jump-target.ts';
import { panels } from '../../features.ts';
import { ConversationAboutPanel } from './about-panel.tsx';
import { TicketDiscussionPanel } from './discussion-panel.tsx';
import type { Panel } from './panel.ts';
import { ThreadPanel } from './thread-panel.tsx';

type ShownPanelProps = {
  conversation: Conversation;
  /** The person was taken out while they had it open. */
  isOut: boolean;
  panel: Panel | null;
  /** The ticket whose discussion somebody has opened. It comes before everything else. */
  discussed: TicketCard | null;
  openThread: (rootId: string, replyId?: string) => void;
  onClose: () => void;
  onJump: (target: JumpTarget) => void;
  onSettings: OpenSettings;
};

/** The one panel that is open beside a conversation. */
export function ShownPanel({
  conversation,
  isOut,
  panel,
  discussed,
  openThread,
  onClose,
  onJump,
  onSettings,
}: ShownPanelProps) {
  // A ticket card that is not visible does not count, and the choice goes on with panel as if no
  // discussion had been opened.
  if (discussed?.visible) return <TicketDiscussionPanel ticket={discussed} onClose={onClose} />;
  if (panel?.kind === 'thread') {
    return (
      <ThreadPanel
        key={panel.rootId}
        around={conversation}
        isOut={isOut}
        rootId={panel.rootId}
        replyId={panel.replyId}
        onClose={onClose}
      />
    );
  }
  if (panel?.kind === 'about') {
    const { atPeople = false } = panel;
    return <ConversationAboutPanel {...{ conversation, atPeople, onClose, onJump, onSettings }} />;
  }
  // Thread and about have returned by now, so what is left is a feature’s panel or null. With null
  // the name is undefined, no entry matches, and the empty object leaves FeaturePanel undefined,
  // so nothing is rendered. The same happens for a name no feature has.
  const { Panel: FeaturePanel } = panels.find(({ name }) => name === panel?.name) ?? {};
  return FeaturePanel ? (
    <FeaturePanel {...{ conversation, onClose, onJump }} onOpenThread={openThread} />
  ) : null;
}
