/** The dialogs of team chat that the frame opens. */
import { onDemand } from '#web/foundation/on-demand.tsx';

/**
 * The import stands inside the function, so the dialog's code is fetched when the function runs
 * and not together with the frame. A static import of the same module here would undo that.
 */
export const ChannelGroupEditor = onDemand(
  async () => (await import('./sidebar/channel-group-editor.tsx')).ChannelGroupEditor,
);
export const MoveToGroupDialog = onDemand(
  async () => (await import('./sidebar/move-to-group-dialog.tsx')).MoveToGroupDialog,
);
export const NewChannelDialog = onDemand(
  async () => (await import('./channels/new-channel-dialog.tsx')).NewChannelDialog,
);
export const NewMessageDialog = onDemand(
  async () => (await import('./channels/new-message-dialog.tsx')).NewMessageDialog,
);
