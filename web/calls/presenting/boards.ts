/** What boards give to calls. Until they do, no sheet offers one. */
import type { ComponentType } from 'react';
import type { Call, CallPresenting } from '#shared/records/calls.ts';

type CallBoards = {
  /** A hook: whether this person may present boards. */
  useIsOn: () => boolean;
  /** The content of the sheet "Choose a Lumra board to present". `onDone` closes it. */
  Picker: ComponentType<{ call: Call; onDone: () => void }>;
  /** The presented board over the whole stage. It takes its own gestures. */
  Board: ComponentType<{ presenting: CallPresenting; mine: boolean }>;
};

export const callBoards = null as CallBoards | null;
