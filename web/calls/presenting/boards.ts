/** What boards give to calls. */
import { useBoardsEnabled } from '#web/boards/public/boards.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const callBoards = {
  /** A hook: whether this person may present boards. */
  useIsOn: useBoardsEnabled,
  /** The content of the sheet "Choose a Lumra board to present". `onDone` closes it. */
  Picker: onDemand(async () => (await import('./call-board-picker.tsx')).CallBoardPicker),
  /** The presented board over the whole stage. It takes its own gestures. */
  Board: onDemand(async () => (await import('#web/boards/public/call-board.tsx')).CallBoard),
};
