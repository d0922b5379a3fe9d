import { onDemand } from '#web/foundation/on-demand.tsx';

/** Its notes, and what its host can do with it. */
export const SibboNotesSheet = onDemand(
  async () => (await import('../listening/notes-sheet.tsx')).SibboNotesSheet,
);
export const AddSibboSheet = onDemand(async () => (await import('../listening/add-sheet.tsx')).AddSibboSheet);
