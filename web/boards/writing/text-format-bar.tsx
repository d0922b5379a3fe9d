/*
 * Draws the toolbar that changes how one item's text looks. It keeps no state of its own: the item
 * comes from the store, and which buttons are pressed is worked out from it at each drawing. Bold,
 * italic and underline go through toggleFormat, alignment and size through setFormat with a canvas
 * to measure on, and a colour is committed directly.
 */
import { AlignCenter, AlignLeft, AlignRight, Bold, Italic, type LucideIcon, Underline } from 'lucide-react';
import { NOTE_FILLS } from '#shared/boards/paint/colours.ts';
import { itemFormat, textLayoutBox } from '#shared/boards/text-fit.ts';
import { inkColours, noteColours, type TextAlign } from '#shared/vocabulary/boards.ts';
import { inEnglish, type Word, wordKey } from '#shared/words.ts';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import { Swatches } from '../toolbar/swatches.tsx';
import { setFormat, toggleFormat } from './text-format.ts';
import style from './text-format-bar.module.css';

/**
 * `size` is what the format stores, `shown` the pixels of the letter on the button, so 200 is
 * drawn at 20. A stored size that is not in this list, such as 90, leaves every size button
 * unpressed, "Auto" too.
 */
const TEXT_SIZE_CHOICES: readonly { size: number; label: Word; shown: number }[] = [
  { size: 32, label: wordKey('Small'), shown: 11 },
  { size: 64, label: wordKey('Medium'), shown: 14 },
  { size: 120, label: wordKey('Large'), shown: 17 },
  { size: 200, label: wordKey('Extra large'), shown: 20 },
];

/**
 * Compared with the alignment of the layout, not of the format, so one button is pressed even
 * while the format names no alignment.
 */
const ALIGNS: readonly { align: TextAlign; label: Word; Icon: LucideIcon }[] = [
  { align: 'left', label: wordKey('Align left'), Icon: AlignLeft },
  { align: 'center', label: wordKey('Align centre'), Icon: AlignCenter },
  { align: 'right', label: wordKey('Align right'), Icon: AlignRight },
];

/** Measures texts as the board paints them. */
const paper = document.createElement('canvas').getContext('2d');

/** How the text of an item looks. Whoever writes goes on writing while they press its buttons. */
export function TextFormatBar({ store, itemId }: { store: BoardStore; itemId: string }) {
  const item = useBoardState(store, ({ items }) => items.get(itemId));
  const isShown = useBoardState(store, ({ pageId }) => item?.pageId === pageId);
  const layout = item && textLayoutBox(item);
  // The hooks stand above this line because they have to run at every drawing. A browser may
  // refuse a canvas context, and without one setFormat could not measure.
  if (!item || item.deleted || !isShown || !layout || !paper) return null;
  const fmt = itemFormat(item);
  // Choosing the usual alignment takes `align` out of the format instead of storing it. On a shape
  // "center" becomes undefined, on a note it is stored; a shape without any format then gets no
  // update at all.
  const usualAlign = item.kind === 'shape' ? 'center' : 'left';
  // The colour lies in `data` beside the format, not in it, and changes no letter's width, so no
  // box has to be measured again.
  const recolour = (colour: string) =>
    store.commit([{ type: 'update', id: item.id, patch: { data: { colour } } }]);
  // `=== true` turns an absent mark into false, so the button still counts as one that can be
  // pressed. The press itself looks the item up again by its id, and so flips what the store holds
  // then.
  const toggle = (key: 'b' | 'i' | 'u', label: string, Icon: LucideIcon) => (
    <IconButton
      label={label}
      title={`${label} (${inEnglish('Ctrl+')}${key.toUpperCase()})`}
      icon={<Icon />}
      aria-pressed={fmt[key] === true}
      onClick={() => toggleFormat(store, item.id, key)}
    />
  );
  return (
    <div
      {...keepFocusProps}
      role="toolbar"
      aria-label={translate('Text format')}
      className={style.bar}
      data-keep-editing
      data-board-chrome
    >
      {toggle('b', translate('Bold'), Bold)}
      {toggle('i', translate('Italic'), Italic)}
      {toggle('u', translate('Underline'), Underline)}
      <hr />
      {ALIGNS.map(({ align, label, Icon }) => (
        <IconButton
          key={align}
          label={translate(label)}
          icon={<Icon />}
          aria-pressed={layout.align === align}
          onClick={() =>
            setFormat(store, item.id, { align: align === usualAlign ? undefined : align }, paper)
          }
        />
      ))}
      <hr />
      <div role="group" aria-label={translate('Text size')}>
        <button
          type="button"
          className={style.auto}
          aria-pressed={fmt.size === undefined}
          onClick={() => setFormat(store, item.id, { size: undefined }, paper)}
        >
          {translate('Auto')}
        </button>
        {TEXT_SIZE_CHOICES.map(({ size, label, shown }) => (
          <IconButton
            key={size}
            label={translate(label)}
            icon={
              <span className={style.letter} style={{ fontSize: shown }}>
                {inEnglish('A')}
              </span>
            }
            aria-pressed={fmt.size === size}
            onClick={() => setFormat(store, item.id, { size }, paper)}
          />
        ))}
      </div>
      {item.kind === 'text' && (
        <>
          <hr />
          <Swatches
            label={translate('Text colour')}
            colours={inkColours}
            chosen={item.data.colour}
            paint={(colour) => colour}
            onChoose={recolour}
          />
        </>
      )}
      {item.kind === 'note' && (
        <>
          <hr />
          <Swatches
            label={translate('Note colour')}
            colours={noteColours}
            chosen={item.data.colour}
            paint={(colour) => NOTE_FILLS[colour]}
            onChoose={recolour}
          />
        </>
      )}
    </div>
  );
}
