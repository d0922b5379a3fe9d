// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { MAIL_ATTRIBUTES, MAIL_ELEMENTS, PICTURE_MARKS } from '#shared/vocabulary/mail-html.ts';
import { cleanHtml } from './clean-html.ts';
import { hostileMails } from './hostile-mails.ts';

/** The parts of the browser's parser that these tests use; the server itself knows none. */
type Parsed = {
  localName: string;
  textContent: string;
  parentElement: Parsed;
  children: Iterable<Parsed>;
  querySelectorAll: (selector: string) => Iterable<Parsed>;
  getAttribute: (name: string) => string | null;
  getAttributeNames: () => string[];
};
/**
 * A type alone, which leaves nothing at run time: the jsdom environment chosen at the top supplies
 * the class.
 */
declare const DOMParser: new () => {
  parseFromString: (html: string, type: string) => { head: Parsed; body: Parsed };
};

/**
 * What the cleaner copies, and what it adds by itself. An attribute that it newly adds has to be
 * entered here too, or it counts as a danger.
 */
const ATTRIBUTES = [...MAIL_ATTRIBUTES, ...Object.values(PICTURE_MARKS), 'target', 'rel'];

/** What is left that could run, load or reach out, as a parser of browsers reads it. */
function dangersIn(html: string): string[] {
  // Read again by another parser than the cleaner's, so markup that the two understand differently
  // shows up.
  const { head, body } = new DOMParser().parseFromString(html, 'text/html');
  const elements = [...head.children, ...body.querySelectorAll('*')];
  return elements.flatMap((element) => {
    const name = element.localName;
    // The cleaned styles stand in front of everything else, which this parser puts into the head.
    // A style element in the body is reported.
    const isKnown = name === 'style' ? element.parentElement === head : MAIL_ELEMENTS.includes(name);
    // The words of other elements are left out, so a text that mentions "url" raises nothing.
    const styles = `${name === 'style' ? element.textContent : ''} ${element.getAttribute('style') ?? ''}`;
    const link = element.getAttribute('href');
    // Each entry is one finding, and an empty list means that the element passes. A web link
    // without `target="_blank"` gives `target`; a `mailto:` link needs none.
    return [
      ...(isKnown ? [] : [`<${name}>`]),
      ...element.getAttributeNames().filter((attribute) => !ATTRIBUTES.includes(attribute)),
      ...(/url|image|src|var\(|@(?!media)|:host|halvo/i.exec(styles) ?? []),
      ...(link === null || /^(https?|mailto|tel):/.test(link) ? [] : [link]),
      ...(link?.startsWith('http') && element.getAttribute('target') !== '_blank' ? ['target'] : []),
    ];
  });
}

test.each(Object.entries(hostileMails))('nothing hostile is left: %s', (_, mails) => {
  // An e-mail that is refused altogether counts as empty and passes.
  const dangers = mails.map((mail) => ({ mail, dangers: dangersIn(cleanHtml(mail)?.html ?? '') }));
  expect(dangers.filter(({ dangers }) => dangers.length > 0)).toEqual([]);
  // Nothing of this is words.
  expect(mails.filter((mail) => cleanHtml(mail)?.text.includes('{'))).toEqual([]);
});

test('pictures in the text do not make it too long', () => {
  // Twice the longest HTML that is taken. It passes because the length is measured once a short
  // name stands for the picture.
  const picture = `data:image/png;base64,${'A'.repeat(2_000_000)}`;
  const { html, text, pictures } =
    cleanHtml(`<p>Write src="data:image/x"</p><img src="${picture}" alt="Boiler">`) ?? {};
  // This look-alike stands in quotes and is swapped as well, so it has to come back in the text
  // without becoming a picture.
  expect(text).toBe('Write src="data:image/x"');
  expect([...(pictures?.keys() ?? [])]).toEqual([picture]);
  expect(html).toContain(`<img alt="Boiler" ${PICTURE_MARKS.file}="${pictures?.get(picture)}" />`);
});

test.each([
  ['<b>Hello</b>, <i>you', '<b>Hello</b>, <i>you</i>'],
  [
    '<blockquote type="cite" class="gmail_quote halvo-quote" id="q">x</blockquote>',
    '<blockquote class="gmail_quote" id="q" type="cite">x</blockquote>',
  ],
  [
    '<a href="https://shop.example/a?b=1&amp;c" target="_top" onclick="x()">Shop</a>',
    '<a href="https://shop.example/a?b=1&amp;c" target="_blank" rel="noopener noreferrer">Shop</a>',
  ],
  ['<a href="mailto:bob@mail.example">Bob</a>', '<a href="mailto:bob@mail.example">Bob</a>'],
  [
    '<img src="//shop.example/a.png" width="10">',
    '<img width="10" alt="" data-remote-src="https://shop.example/a.png" />',
  ],
  [
    '<td style="color:#fff;background:#123 url(https://shop.example/b.png) no-repeat">x</td>',
    '<td style="color:#fff;background:#123 no-repeat" data-remote-background="https://shop.example/b.png">x</td>',
  ],
  [
    '<head><title>Shop</title><style>@media (max-width:600px){.a{width:100%!important}}</style></head><p>x</p>',
    '<style>@media (max-width:600px){.a{width:100%!important}}</style><p>x</p>',
  ],
])('%s is kept as %s', (given, kept) => {
  // Compared to the letter, so the order of attributes counts: it is that of the allow-list, not
  // of the e-mail.
  expect(cleanHtml(given)?.html).toBe(kept);
});

test('pictures that came with the e-mail get an id each, to be told apart from pictures elsewhere', () => {
  const clean = cleanHtml('<img src="cid:a"><img src="data:image/png;base64,AA=="><img src="cid:a">');
  const [first, second] = [...(clean?.pictures.values() ?? [])];
  expect([...(clean?.pictures.keys() ?? [])]).toEqual(['cid:a', 'data:image/png;base64,AA==']);
  const marks = [...(clean?.html.matchAll(/data-file-id="([^"]+)"/g) ?? [])].map(([, id]) => id);
  // The ids are random, so what counts is which are equal: the third picture repeats the address
  // of the first and shares its id.
  expect(marks).toEqual([first, second, first]);
});

test.each([
  ['<p>Hello&nbsp;there,</p><p>how\n are <b>you</b>?</p>', 'Hello there,\n\nhow are you?'],
  ['<div>one<br>two<div><br></div><div>three</div></div>', 'one\ntwo\n\nthree'],
  ['<table><tr><td>a</td><td>b</td></tr><tr><td>c</td></tr></table>', 'a b\nc'],
  ['<div>\u200C&nbsp;\u200C&nbsp;\u200C</div><pre>  a\n    b</pre>', 'a\nb'],
])('%s reads %j', (html, text) => {
  // In the second row, the inner `div` asks for one line break and its `br` adds another; the
  // edges after that leave it at two, hence one empty line.
  expect(cleanHtml(html)?.text).toBe(text);
});

test('what is longer or deeper than any e-mail is refused before it takes time', () => {
  // With 300,000 characters this is short enough, and is refused for its depth, at the 1001st open
  // element. The next one is refused for its length, before it is parsed.
  expect(cleanHtml('<b>'.repeat(100_000))).toBeUndefined();
  expect(cleanHtml('a'.repeat(3_000_000))).toBeUndefined();
});
