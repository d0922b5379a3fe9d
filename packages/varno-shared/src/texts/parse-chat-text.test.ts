/*
 * Turns parsed chat texts into short strings and plain objects, so that the expected results stay
 * readable. The blocks helper calls parseChatText and gives one entry for each block, with inline
 * writing out the parts inside. Three tables of cases go through it: kinds of blocks, tables, and
 * what stands within a line.
 */
import { expect, test } from 'vitest';
import type { Inline } from './inline.ts';
import { parseChatText } from './parse-chat-text.ts';

/** Inline parts as a short text: `<b>bold</b>`, `<code>…</code>`, `<https://…>`. */
const inline = (parts: readonly Inline[]): string =>
  parts
    .map((part) => {
      if (part.type === 'text') return part.v;
      if (part.type === 'code') return `<code>${part.v}</code>`;
      if (part.type === 'link') return `<${part.href}>`;
      // Only b, i and s are left here, so the type serves as the tag, and the parts inside are
      // written the same way.
      return `<${part.type}>${inline(part.c)}</${part.type}>`;
    })
    .join('');

const blocks = (text: string) =>
  parseChatText(text).map((block) => {
    if (block.type === 'p') return inline(block.c);
    if (block.type === 'quote') return { quote: inline(block.c) };
    if (block.type === 'pre') return { pre: block.v };
    if (block.type === 'ul') return { ul: block.items.map(inline) };
    if (block.type === 'ol') return { ol: block.items.map(inline), start: block.start };
    // What remains is a table: its alignments, its head and then its rows, in one flat array.
    return [block.align, block.head.map(inline), ...block.rows.map((row) => row.map(inline))];
  });

// Six backquotes hold no code and stay text, as does a fence that never closes. A blank line alone
// does not end a paragraph.
test.each([
  ['\n one\n\ntwo \n \n', [' one\n\ntwo ']],
  ['```a `b` *c*```', [{ pre: 'a `b` *c*' }]],
  ['``````', ['``````']],
  ['so:\n```ts\n\n  a\n\n  b``` \nend', ['so:', { pre: 'ts\n\n  a\n\n  b' }, 'end']],
  ['```ts\nlet a', ['```ts\nlet a']],
  ['```\n```\n```open', [{ pre: '' }, '```open']],
  ['> one\n>two\n three', [{ quote: 'one\ntwo' }, ' three']],
  [' - a\n*  b\n• c\n-d', [{ ul: ['a', 'b', 'c'] }, '-d']],
  ['3) a\n7. b\n- c', [{ ol: ['a', 'b'], start: 3 }, { ul: ['c'] }]],
  ['1999. a year', ['1999. a year']],
])('blocks of %j', (text, expected) => {
  expect(blocks(text)).toEqual(expected);
});

// A third cell under two heads is cut off, while a row with one cell stays that short.
test.each([
  [
    '| a | *b* |\n|:--|:-:|\n| 1 | 2 | 3 |\nx|\n\n|',
    [[['left', 'center'], ['a', '<b>b</b>'], ['1', '2'], ['x']], '|'],
  ],
  [
    'a|b\n--:|-\nx \\| y|`p|q`|',
    [
      [
        ['right', null],
        ['a', 'b'],
        ['x | y', '<code>p|q</code>'],
      ],
    ],
  ],
  ['a|b\n-|-|-', ['a|b\n-|-|-']],
  ['a|b\n-|x', ['a|b\n-|x']],
])('tables in %j', (text, expected) => {
  expect(blocks(text)).toEqual(expected);
});

// A run of markers counts as a whole, so three stars are no emphasis. Markers between letters or
// digits stand for themselves.
test.each([
  ['*a* **b** _c_ __d__ ~e~ ~~f~~', '<b>a</b> <b>b</b> <i>c</i> <i>d</i> <s>e</s> <s>f</s>'],
  ['¯\\_(ツ)_/¯', '¯\\_(ツ)_/¯'],
  ['**a _b_ ~c~** (*d*)', '<b>a <i>b</i> <s>c</s></b> (<b>d</b>)'],
  ['snake_case_words and 2*3*4', 'snake_case_words and 2*3*4'],
  ['***word***', '***word***'],
  ['*a * b* c', '<b>a * b</b> c'],
  ['* a* *b\nc* *d*e', '* a* *b\nc* *d*e'],
  ['_é_ é_a_ _a_é', '<i>é</i> é_a_ _a_é'],
  ['`*a*` *`b`* `c', '<code>*a*</code> <b><code>b</code></b> `c'],
  [
    'See https://a.example/b_c_d. *https://a.example/*',
    'See <https://a.example/b_c_d>. <b><https://a.example/></b>',
  ],
  ['(See https://a.example/b_(c).)', '(See <https://a.example/b_(c)>.)'],
  ['`https://a.example` https://...', '<code>https://a.example</code> https://...'],
  ['\uFFFC`a`\uFFFC*https://b.example*', '\uFFFC<code>a</code>\uFFFC<b><https://b.example></b>'],
])('inline parts of %j', (text, expected) => {
  // A list would begin with the same sign.
  expect(blocks(`: ${text}`)).toEqual([`: ${expected}`]);
});
