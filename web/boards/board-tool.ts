import type { ToolKind } from '#shared/boards/placing.ts';
import type { InkColour, NoteColour, ShapeKind } from '#shared/vocabulary/boards.ts';

/** The chosen tool. The rest stays as chosen when one changes the kind. */
export type BoardTool = {
  kind: ToolKind;
  colour: InkColour;
  width: number;
  noteColour: NoteColour;
  shape: ShapeKind;
};

export const DEFAULT_TOOL: BoardTool = {
  kind: 'select',
  colour: '#111111',
  width: 3,
  noteColour: 'yellow',
  shape: 'rect',
};

/** With these, a selected item shows its handles. */
export const showsHandles = (kind: ToolKind): boolean =>
  kind === 'select' || kind === 'note' || kind === 'text' || kind === 'shape' || kind === 'frame';
