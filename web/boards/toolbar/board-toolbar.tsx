/*
 * Draws the board's tool bar: the tools, the choices that belong to the current tool, and undo and
 * redo. It holds no tool of its own: the current one comes in as `tool`, and a press hands a
 * changed copy to `onTool`, so the bar looks different once the parent passes that copy back. Two
 * rights, `canEdit` and `canNotes`, decide which buttons are there at all. The one state kept here
 * is a mirror of the neat writing setting, which lives in the pointer input code.
 */
import {
  ArrowUpRight,
  Circle,
  Diamond,
  Eraser,
  Frame,
  Hand,
  Highlighter,
  type LucideIcon,
  MousePointer2,
  Pen,
  Redo2,
  Shapes,
  Slash,
  Spline,
  Square,
  StickyNote,
  Table2,
  Triangle,
  Type,
  Undo2,
} from 'lucide-react';
import { useState } from 'react';
import { NOTE_FILLS } from '#shared/boards/paint/colours.ts';
import { isInking, type ToolKind } from '#shared/boards/placing.ts';
import { inkColours, noteColours, type ShapeKind } from '#shared/vocabulary/boards.ts';
import { inEnglish, type Word, wordKey } from '#shared/words.ts';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import type { BoardTool } from '../board-tool.ts';
import { neatWritingOn, setNeatWriting } from '../input/pointers.ts';
import style from './board-toolbar.module.css';
import { Swatches } from './swatches.tsx';

/**
 * The width serves as React key and as the mark of the pressed button, so each has to differ. A
 * tool whose width is not in this list leaves all three unpressed. The order matters too, as the
 * icons grow with the position.
 */
const INK_WIDTHS: readonly { width: number; label: Word }[] = [
  { width: 3, label: wordKey('Thin') },
  { width: 8, label: wordKey('Medium') },
  { width: 18, label: wordKey('Thick') },
];

const SHAPE_CHOICES: readonly { shape: ShapeKind; label: Word; Icon: LucideIcon }[] = [
  { shape: 'rect', label: wordKey('Square'), Icon: Square },
  { shape: 'ellipse', label: wordKey('Circle'), Icon: Circle },
  { shape: 'triangle', label: wordKey('Triangle'), Icon: Triangle },
  { shape: 'diamond', label: wordKey('Diamond'), Icon: Diamond },
  { shape: 'line', label: wordKey('Line'), Icon: Slash },
  { shape: 'arrow', label: wordKey('Arrow'), Icon: ArrowUpRight },
];

type Props = {
  tool: BoardTool;
  onTool: (tool: BoardTool) => void;
  canEdit: boolean;
  canNotes: boolean;
  onUndo: () => void;
  onRedo: () => void;
  canUndo: boolean;
  canRedo: boolean;
  /** Adds a card with numbers. */
  onNumbers?: (() => void) | undefined;
};

export function BoardToolbar(props: Props) {
  const { tool, onTool, canEdit, canNotes, onUndo, onRedo, canUndo, canRedo, onNumbers } = props;
  const { kind } = tool;
  /** There is little room over the board, and in a call even less. */
  const isNarrow = usePhoneLayout();
  // Shapes share the width and colour choices with the inking tools. Text gets the colours but no
  // widths, hence the separate test for it below.
  const hasWidth = isInking(kind) || kind === 'shape';
  // Changes `kind` alone and keeps the rest of the tool, so the colour and width picked for the
  // pen are still there after a turn with the shapes. The `key` goes into the tooltip and nowhere
  // else: nothing in this bar listens for it, so a letter changed here has to change where keys
  // are handled too.
  const pick = (kind: ToolKind, label: string, Icon: LucideIcon, key?: string) => (
    <IconButton
      label={label}
      title={key ? `${label} (${key})` : label}
      icon={<Icon />}
      aria-pressed={tool.kind === kind}
      onClick={() => onTool({ ...tool, kind })}
    />
  );
  // Somebody who may add notes but not edit gets no button for moving the view; an editor gets it,
  // and so does a reader without either right. Undo and redo need `canEdit`, and on a narrow
  // layout they take up room only once one of them can be used. On a wide one they stay in place,
  // disabled.
  return (
    <div role="toolbar" aria-label={translate('Tools')} className={style.bar} data-board-chrome>
      <div className={style.tools}>
        {pick('select', translate('Select'), MousePointer2, 'V')}
        {(canEdit || !canNotes) && pick('pan', translate('Move the view'), Hand, 'H')}
        {canEdit && (
          <>
            <hr />
            {pick('pen', translate('Pen'), Pen, 'P')}
            {pick('highlighter', translate('Highlighter'), Highlighter)}
            {pick('eraser', translate('Eraser'), Eraser, 'E')}
          </>
        )}
        {canNotes && (
          <>
            <hr />
            {pick('note', translate('Note'), StickyNote, 'N')}
          </>
        )}
        {canEdit && (
          <>
            {pick('text', translate('Text'), Type, 'T')}
            {pick('shape', translate('Shape'), Shapes)}
            {pick('frame', translate('Frame'), Frame)}
            {onNumbers && <IconButton label={translate('Numbers')} icon={<Table2 />} onClick={onNumbers} />}
          </>
        )}
      </div>
      <div className={style.choices}>
        {canEdit && kind === 'shape' && <ShapeChoice tool={tool} onTool={onTool} />}
        {canEdit && hasWidth && <WidthChoice tool={tool} onTool={onTool} />}
        {canEdit && (hasWidth || kind === 'text') && (
          <Swatches
            className={style.choice}
            label={translate('Colour')}
            colours={inkColours}
            chosen={tool.colour}
            paint={(colour) => colour}
            onChoose={(colour) => onTool({ ...tool, colour })}
          />
        )}
        {canNotes && kind === 'note' && (
          <Swatches
            className={style.choice}
            label={translate('Note colour')}
            colours={noteColours}
            chosen={tool.noteColour}
            paint={(colour) => NOTE_FILLS[colour]}
            onChoose={(noteColour) => onTool({ ...tool, noteColour })}
          />
        )}
      </div>
      {canEdit && (canUndo || canRedo || !isNarrow) && (
        <div className={style.history}>
          <IconButton
            label={translate('Undo')}
            title={translate('Undo') + inEnglish(' (Ctrl+Z)')}
            icon={<Undo2 className="icon-flip" />}
            disabled={!canUndo}
            onClick={onUndo}
          />
          <IconButton
            label={translate('Redo')}
            title={translate('Redo') + inEnglish(' (Ctrl+Shift+Z)')}
            icon={<Redo2 className="icon-flip" />}
            disabled={!canRedo}
            onClick={onRedo}
          />
        </div>
      )}
    </div>
  );
}

type ChoiceProps = Pick<Props, 'tool' | 'onTool'>;

function ShapeChoice({ tool, onTool }: ChoiceProps) {
  return (
    <div className={style.choice}>
      {SHAPE_CHOICES.map(({ shape, label, Icon }) => (
        <IconButton
          key={shape}
          label={translate(label)}
          icon={<Icon />}
          aria-pressed={tool.shape === shape}
          onClick={() => onTool({ ...tool, shape })}
        />
      ))}
    </div>
  );
}

function WidthChoice({ tool, onTool }: ChoiceProps) {
  // Read from the setting when this part mounts. It unmounts when a tool without widths is chosen,
  // so the setting itself has to live outside, or the choice would be lost with it.
  const [isNeat, setIsNeat] = useState(neatWritingOn);
  // Both are written: the setting is what drawing goes by, and the state makes the button show it.
  const toggleNeat = () => {
    setNeatWriting(!isNeat);
    setIsNeat(!isNeat);
  };
  // The strokes in the icons hint at the width without being to scale: for k = 0, 1, 2 they
  // measure 8 by 2, 13 by 5 and 18 by 8 pixels.
  return (
    <div className={style.choice}>
      {INK_WIDTHS.map(({ width, label }, k) => (
        <IconButton
          key={width}
          label={translate(label)}
          icon={<span className={style.stroke} style={{ inlineSize: 8 + 5 * k, blockSize: 2 + 3 * k }} />}
          aria-pressed={tool.width === width}
          onClick={() => onTool({ ...tool, width })}
        />
      ))}
      <IconButton
        label={translate('Neat writing')}
        title={translate('Neat writing: steadies your pen. Draw and hold to straighten a line or a shape.')}
        icon={<Spline />}
        aria-pressed={isNeat}
        onClick={toggleNeat}
      />
    </div>
  );
}
