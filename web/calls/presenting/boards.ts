/** What boards give to calls. */
import { onDemand } from '#web/foundation/on-demand.tsx';

export const callBoards = {
  /** The content of the sheet "Choose a Lumra board to present". `onDone` closes it. */
  Picker: onDemand(async () => (await import('./call-board-picker.tsx')).CallBoardPicker),
  /** The presented board over the whole stage. It takes its own gestures. */
  Board: onDemand(async () => (await import('#web/boards/public/call-board.tsx')).CallBoard),
};
