/*
 * Shows at most one of four settings dialogs for a conversation, chosen by `open`. Each dialog is
 * imported dynamically through `onDemand`, apart from this module. The caller holds which one is
 * open and clears it in `onClose`.
 */
import type { Conversation } from '#shared/records/chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

const AddPeopleDialog = onDemand(async () => (await import('./add-people-dialog.tsx')).AddPeopleDialog);
const ChannelEmailDialog = onDemand(
  async () => (await import('./channel-email-dialog.tsx')).ChannelEmailDialog,
);
const ChannelEditDialog = onDemand(async () => (await import('./channel-edit-dialog.tsx')).ChannelEditDialog);
const ChannelNotifyRuleDialog = onDemand(
  async () => (await import('./notify-rule-dialog.tsx')).ChannelNotifyRuleDialog,
);

/**
 * A name added here also needs a branch in `SettingsDialogs`; without one it falls through to the
 * last line and shows nothing.
 */
export type SettingsDialog = 'add' | 'edit' | 'email' | 'rule';
export type OpenSettings = (dialog: SettingsDialog) => void;

type SettingsDialogsProps = {
  conversation: Conversation;
  open: SettingsDialog | null;
  onClose: () => void;
};

/** The head, the start of a conversation and the panel about it all open the same ones. */
export function SettingsDialogs({ conversation, open, onClose }: SettingsDialogsProps) {
  // Every dialog takes the same two props, so they are gathered once.
  const dialog = { conversation, onClose };
  if (open === 'add') return <AddPeopleDialog {...dialog} />;
  if (open === 'edit') return <ChannelEditDialog {...dialog} />;
  if (open === 'email') return <ChannelEmailDialog {...dialog} />;
  return open === 'rule' ? <ChannelNotifyRuleDialog {...dialog} /> : null;
}
