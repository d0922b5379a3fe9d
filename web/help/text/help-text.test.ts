/*
 * Checks the help markup parser on short inputs. Inline parts and blocks are first flattened into
 * plain strings and arrays, so that the expected values stay readable and still show kind, target
 * and order.
 */
import { expect, test } from 'vitest';
import { type InlinePart, parseHelpBlocks, parseHelpInline } from './help-text.ts';

/**
 * Unmarked text stays bare, while other parts get a tag with their kind. Pieces stay separate in
 * the array, so a row also proves that neighbouring text was merged into one part.
 */
const shown = (parts: InlinePart[]) =>
  parts.map((part) => {
    if (part.kind === 'link') return `<${part.internal ? 'article' : 'web'} ${part.href}>${part.text}</>`;
    return part.kind === 'text' ? part.text : `<${part.kind}>${part.text}</>`;
  });

// Markup that doesn't match stays as typed: bold can't hold an asterisk, code can't be empty, and
// a label needs a target. A link with a refused target keeps its label only, which joins the text
// around it.
test.each<[string, string[]]>([
  ['Press **Send** or `Enter`.', ['Press ', '<bold>Send</>', ' or ', '<code>Enter</>', '.']],
  ['**a * b** `` [x]', ['**a * b** `` [x]']],
  ['[Mailboxes](/help/a/connect-gmail)', ['<article /help/a/connect-gmail>Mailboxes</>']],
  [
    '[a](/app/help/a/b) [c](https://x.example/(y))',
    ['<article /app/help/a/b>a</>', ' ', '<web https://x.example/(y)>c</>'],
  ],
  ['See [here](http://x.example), [there](/app/inbox), [it](javascript:alert(1))!', ['See here, there, it!']],
  ['[a](https://) [b](/help/a/B-) [c](/help/a/x--y)', ['a b c']],
])('%s', (text, expected) => {
  expect(shown(parseHelpInline(text))).toEqual(expected);
});

test('each kind of block ends where the next one begins', () => {
  // Without blank lines between them, only the start of the next block can end one. The `\r\n`
  // endings check that line breaks are evened out first, and the bare `>` that an empty note line
  // adds no second space.
  const text = [
    '## To **begin**',
    'One line',
    '  and the next',
    '1. First',
    '2. Second',
    '- Another list',
    '> Note this',
    '>',
    '>and that',
    'shot:   create-channel',
    '```ts',
    '  const a = 1;',
    '',
    '- not a list',
    '```',
    '#### too deep',
    '### Smaller',
  ].join('\r\n');
  const blocks = parseHelpBlocks(text).map((block) => {
    if (block.kind === 'list')
      return [block.ordered ? 'ol' : 'ul', ...block.items.map((item) => shown(item).join(''))];
    if (block.kind === 'shot') return ['shot', block.id];
    if (block.kind === 'code') return ['code', block.text];
    return [block.kind === 'heading' ? `h${block.level}` : block.kind, shown(block.text).join('')];
  });
  expect(blocks).toEqual([
    ['h2', 'To <bold>begin</>'],
    ['paragraph', 'One line and the next'],
    ['ol', 'First', 'Second'],
    ['ul', 'Another list'],
    ['note', 'Note this and that'],
    ['shot', 'create-channel'],
    ['code', '  const a = 1;\n\n- not a list'],
    ['paragraph', '#### too deep'],
    ['h3', 'Smaller'],
  ]);
});

test('an open end takes the rest, and a quote of nothing is an empty note', () => {
  expect(parseHelpBlocks('```\na\n\n## b')).toEqual([{ kind: 'code', text: 'a\n\n## b' }]);
  expect(parseHelpBlocks('>\n> ')).toEqual([{ kind: 'note', text: [] }]);
  // A fence that names its language ends no paragraph.
  expect(parseHelpBlocks('Text\n```ts')).toEqual([
    { kind: 'paragraph', text: [{ kind: 'text', text: 'Text ```ts' }] },
  ]);
});
