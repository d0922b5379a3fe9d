/*
 * Lays a text box over the page at the note's own place and size. The text lives with the parent:
 * each change sends a copy of the note through `onChange`, and the box is measured again from the
 * note that comes back. Escape or leaving the field calls `onDone`.
 */
import { useEffect, useRef } from 'react';
import { translate } from '#web/foundation/words.ts';
import { MARK_FONT, MARK_LINE_HEIGHT, measureNote, noteTop, type TextMark } from '../public/pages/marks.ts';
import style from './markup.module.css';

type NoteEditorProps = {
  note: TextMark;
  page: { w: number; h: number };
  onChange: (note: TextMark) => void;
  onDone: () => void;
};

/** The box in which somebody types on the page, where the note will stand. */
export function NoteEditor({ note, page, onChange, onDone }: NoteEditorProps) {
  const box = useRef<HTMLTextAreaElement>(null);
  // Runs once, when the box appears. The caret goes behind text that is already there, so that an
  // older note can be continued.
  useEffect(() => {
    const field = box.current;
    field?.focus({ preventScroll: true });
    field?.setSelectionRange(field.value.length, field.value.length);
  }, []);
  const { text, size, x, y, color } = note;
  const { w, h } = measureNote({ size, text: text || ' ' });
  /** The page's width on the screen is in `--page`. */
  const onScreen = (units: number) => `calc(var(--page) * ${units / page.w})`;
  // Lengths are shares of `--page`, so the box follows the zoom without a new render: on a page
  // 600 units wide, 12 units become `calc(var(--page) * 0.02)`.
  return (
    <textarea
      ref={box}
      rows={1}
      dir="ltr"
      aria-label={translate('Text on the page')}
      placeholder={translate('Type here')}
      value={text}
      className={style.editor}
      style={{
        left: `${(x / page.w) * 100}%`,
        top: onScreen(y + noteTop(size)),
        width: onScreen(Math.max(w + 2 * size, 8 * size)),
        height: onScreen(h + 0.3 * size),
        font: `${onScreen(size)} / ${MARK_LINE_HEIGHT} ${MARK_FONT}`,
        color,
      }}
      onChange={({ target }) => onChange({ ...note, text: target.value })}
      onBlur={onDone}
      onPointerDown={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation();
        // While an input method is composing, Escape belongs to it and must not close the note.
        if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
        event.preventDefault();
        onDone();
      }}
    />
  );
}
