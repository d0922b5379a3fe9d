/*
 * Runs the text box's tools on texts that show their selection inside them. Each case goes through
 * `applied`, which reads the positions out of the brackets or the bar, calls the tool on the bare
 * text and draws the returned selection back in. One comparison thus checks both the new text and
 * what stays selected.
 */
import { expect, test } from 'vitest';
import { type TextTool, toggleInlineMark, toggleLinePrefix, wrapInCodeBlock } from './text-tools.ts';

const bold: TextTool = (text, start, end) => toggleInlineMark(text, start, end, '*');
const bullets: TextTool = (text, start, end) => toggleLinePrefix(text, start, end, 'ul');
const numbers: TextTool = (text, start, end) => toggleLinePrefix(text, start, end, 'ol');
const quote: TextTool = (text, start, end) => toggleLinePrefix(text, start, end, 'quote');

/** What is selected stands between brackets; a bar is the caret. */
function applied(tool: TextTool, shown: string): string {
  const start = shown.search(/[[|]/);
  // The opening bracket goes too, so the end moves back by one: in "say [*hello*] now" the
  // brackets stand at 4 and 12, which gives 4 to 11. Without a closing bracket, start and end are
  // the same caret.
  const end = shown.includes(']') ? shown.indexOf(']') - 1 : start;
  const edit = tool(shown.replace(/[[\]|]/g, ''), start, end);
  const selected = edit.text.slice(edit.start, edit.end);
  // An empty selection is drawn as a bar, so the expected text has to use one too.
  const marked = edit.start === edit.end ? '|' : `[${selected}]`;
  return edit.text.slice(0, edit.start) + marked + edit.text.slice(edit.end);
}

test.each([
  ['bold, without the blanks around', bold, 'say[ hello ]now', 'say *[hello]* now'],
  ['not bold, from inside the marks', bold, 'say *[hello]* now', 'say [hello] now'],
  ['not bold, with the marks', bold, 'say [*hello*] now', 'say [hello] now'],
  ['bold, to write on', bold, 'say |', 'say *|*'],
  ['one mark is a word', bold, '[*]', '*[*]*'],
  ['a list of the lines that are touched', bullets, 'a\nb[b\nc]c\nd', 'a\n[- bb\n- cc]\nd'],
  ['no list', bullets, 'a\n- b|\n• c', 'a\n[b]\n• c'],
  ['numbers', numbers, '[a\nb\nc]', '[1. a\n2. b\n3. c]'],
  ['no numbers', numbers, '[1. a\n2) b]', '[a\nb]'],
  ['numbers for all, or for none', numbers, '[1. a\nb]', '[1. 1. a\n2. b]'],
  ['a quote to write on', quote, 'a\n|\nb', 'a\n> |\nb'],
  ['the first line is empty', quote, '|\nb', '> |\nb'],
  ['code on lines of its own', wrapInCodeBlock, 'a [b] c', 'a \n```\n[b]\n```\n c'],
  ['code between lines', wrapInCodeBlock, 'a\n[b]\nc', 'a\n```\n[b]\n```\nc'],
  ['code to write', wrapInCodeBlock, '|', '```\n|\n```'],
])('%s', (_, tool, before, after) => {
  expect(applied(tool, before)).toBe(after);
});
