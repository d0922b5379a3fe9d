/*
 * Offers text formatting in two ways, as a toolbar and as keyboard shortcuts. Both end in
 * `editBox` with a tool, a function that takes the text and selection and returns the new ones, so
 * a button and its shortcut change the text alike. The tables at the top tie labels and icons to
 * tools, and a smaller one ties keys to marks.
 */
import {
  Bold,
  Code,
  Italic,
  List,
  ListOrdered,
  type LucideIcon,
  SquareCode,
  Strikethrough,
  TextQuote,
} from 'lucide-react';
import type { KeyboardEvent, RefObject } from 'react';
import { type Word, wordKey } from '#shared/words.ts';
import { IconButton } from '../ui/button.tsx';
import { translate } from '../words.ts';
import style from './compose-box.module.css';
import { editBox } from './edit-box.ts';
import { keepFocusProps } from './keep-focus.ts';
import {
  type InlineMark,
  type LineKind,
  type TextTool,
  toggleInlineMark,
  toggleLinePrefix,
  wrapInCodeBlock,
} from './text-tools.ts';
import { walkByArrow } from './walk-by-arrow.ts';

/**
 * Fixes the mark beforehand, which leaves a function of the shape that `editBox` calls. `lines`
 * does the same for whole lines.
 */
const mark =
  (one: InlineMark): TextTool =>
  (text, start, end) =>
    toggleInlineMark(text, start, end, one);
const lines =
  (kind: LineKind): TextTool =>
  (text, start, end) =>
    toggleLinePrefix(text, start, end, kind);

/**
 * Without a `title`, the label serves as the tooltip too. The titles name shortcuts, so they must
 * agree with `MARK_OF_KEY`.
 */
type Format = { label: Word; title?: Word; Icon: LucideIcon; tool: TextTool };

const WORDS: readonly Format[] = [
  { label: wordKey('Bold'), title: wordKey('Bold (Ctrl B)'), Icon: Bold, tool: mark('*') },
  { label: wordKey('Italic'), title: wordKey('Italic (Ctrl I)'), Icon: Italic, tool: mark('_') },
  {
    label: wordKey('Strikethrough'),
    title: wordKey('Strikethrough (Ctrl Shift X)'),
    Icon: Strikethrough,
    tool: mark('~'),
  },
  { label: wordKey('Code'), Icon: Code, tool: mark('`') },
];
const LINES: readonly Format[] = [
  { label: wordKey('Bulleted list'), Icon: List, tool: lines('ul') },
  { label: wordKey('Numbered list'), Icon: ListOrdered, tool: lines('ol') },
  { label: wordKey('Quote'), Icon: TextQuote, tool: lines('quote') },
  { label: wordKey('Code block'), Icon: SquareCode, tool: wrapInCodeBlock },
];

type Box = RefObject<HTMLTextAreaElement | null>;

/** Buttons that format what is selected in a text box. */
export function FormatBar({ box }: { box: Box }) {
  // The words are translated here at each drawing, while the tables hold only their keys. A press
  // while no box is mounted does nothing.
  const draw = ({ label, title = label, Icon, tool }: Format) => (
    <IconButton
      key={label}
      size="sm"
      label={translate(label)}
      title={translate(title)}
      icon={<Icon />}
      {...keepFocusProps}
      onClick={() => box.current && editBox(box.current, tool)}
    />
  );
  return (
    <div role="toolbar" aria-label={translate('Formatting')} className={style.formats} {...walkByArrow}>
      {WORDS.map(draw)}
      <hr />
      {LINES.map(draw)}
    </div>
  );
}

/**
 * Keys are lower-case letters, with "shift " in front where Shift is needed. Ctrl Shift B
 * therefore finds nothing, and neither does Ctrl X without Shift, which stays the browser's cut.
 */
const MARK_OF_KEY: Readonly<Record<string, InlineMark>> = { b: '*', i: '_', 'shift x': '~' };

/** Ctrl or Cmd with B, I, or Shift and X. Tells whether it was one of them. */
export function formatByKey(event: KeyboardEvent<HTMLTextAreaElement>): boolean {
  const { key, code, ctrlKey, metaKey, altKey, shiftKey } = event;
  // Alt is ruled out because AltGr is reported as Ctrl with Alt on Windows, where it types
  // characters.
  if (!(ctrlKey || metaKey) || altKey) return false;
  // On a keyboard without Latin letters, the key in the place of B.
  const letter = /^[a-z]$/i.test(key) ? key : code.replace('Key', '');
  // Ctrl Shift X gives "shift x" and so "~". On a Russian layout, Ctrl with the B key has the key
  // "и" but the code "KeyB", which becomes "b" and so "*".
  const one = MARK_OF_KEY[(shiftKey ? 'shift ' : '') + letter.toLowerCase()];
  // Nothing has been prevented yet, so the caller can still handle the key itself.
  if (!one) return false;
  // Stops the browser's own action for the combination. The answer is true even if `editBox`
  // leaves the text unchanged, as in a read-only box.
  event.preventDefault();
  editBox(event.currentTarget, mark(one));
  return true;
}
