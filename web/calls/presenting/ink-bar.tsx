/*
 * Draws the presenter's bar of tools and colours, and sets the ink that drawing begins with. The
 * bar holds no state: the current ink comes in, and a choice goes back through onInk as a whole
 * new value for the owner to keep. Clearing and finishing are only reported to the owner.
 */
import { ArrowUpRight, Eraser, Highlighter, type LucideIcon, Pen, Pointer, Square } from 'lucide-react';
import { type Word, wordKey } from '#shared/words.ts';
import { markPalette } from '#web/files/public/pages/marks.ts';
import type { SlideInkTool } from '#web/files/public/slides/slide-ink.ts';
import { ColourChoices, ToolBar, ToolChoices } from '#web/files/public/slides/tool-bar.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';

/**
 * A pick in the bar replaces one half and keeps the other: after a red pen, choosing the arrow
 * gives a red arrow.
 */
export type Ink = { tool: SlideInkTool; color: string };

/**
 * Taken by position, so reordering markPalette changes the colour that drawing starts with.
 */
export const DEFAULT_INK_COLOUR = markPalette[1]?.value ?? '';
export const DEFAULT_INK: Ink = { tool: 'pen', color: DEFAULT_INK_COLOUR };

/**
 * The order here is the order in the bar. The list is built once, when the module loads, so it
 * holds word keys that are translated at each render.
 */
const CALL_INK_TOOLS: readonly { id: SlideInkTool; name: Word; Icon: LucideIcon }[] = [
  { id: 'pen', name: wordKey('Pen'), Icon: Pen },
  { id: 'highlight', name: wordKey('Highlighter'), Icon: Highlighter },
  { id: 'arrow', name: wordKey('Arrow'), Icon: ArrowUpRight },
  { id: 'rect', name: wordKey('Rectangle'), Icon: Square },
  { id: 'eraser', name: wordKey('Eraser'), Icon: Eraser },
  { id: 'laser', name: wordKey('Laser pointer'), Icon: Pointer },
];

type CallInkBarProps = { ink: Ink; onInk: (ink: Ink) => void; onClear: () => void; onDone: () => void };

/** What the presenter draws with. */
export const CallInkBar = ({ ink, onInk, onClear, onDone }: CallInkBarProps) => (
  <ToolBar label={translate('Drawing tools')}>
    <ToolChoices
      label={translate('Tool')}
      choices={CALL_INK_TOOLS.map(({ id, name, Icon }) => ({ id, name: translate(name), sign: <Icon /> }))}
      chosen={ink.tool}
      onPick={(tool) => onInk({ ...ink, tool })}
    />
    <ColourChoices chosen={ink.color} onPick={(color) => onInk({ ...ink, color })} />
    <Button variant="secondary" size="sm" onClick={onClear}>
      {translate('Clear')}
    </Button>
    {/* The button that brought these has gone with the focus on it. */}
    <Button size="sm" autoFocus onClick={onDone}>
      {translate('Done|button')}
    </Button>
  </ToolBar>
);
