/*
 * Loads the ask dialog's code through a dynamic import, wrapped by onDemand.
 */
import { onDemand } from '#web/foundation/on-demand.tsx';

export const AskQimoDialog = onDemand(async () => (await import('../asks/ask-dialog.tsx')).AskQimoDialog);
