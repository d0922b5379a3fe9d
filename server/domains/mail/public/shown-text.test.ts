/*
 * Pins down which words of an e-mail count as seen by its reader, and which as its writer's own.
 * HTML samples pass through `cleanHtml` first, then through `shownText` or `ownWords`, and the
 * result has to match exactly, blank lines included. Plain samples go straight to `ownWords`.
 */
import { expect, test } from 'vitest';
import { cleanHtml } from '../reading/clean-html.ts';
import { ownWords, shownText } from './shown-text.ts';

/**
 * Falls back to an empty string, not null: null would bring in the plain part instead.
 */
const shown = (html: string, most = 1000) =>
  shownText({ text: 'the plain part', html: cleanHtml(html)?.html ?? '' }, most);

// What is gone stays gone, whatever an inner element declares, and 2em of nothing is nothing.
// `#fefefe` on white differs by 3 in all, below the 30 that count as readable.
test.each([
  '<div style="display:none">HIDDEN</div>',
  '<div style="display:none"><p style="display:block;font-size:16px">HIDDEN</p></div>',
  '<span style="font-size:0">HIDDEN</span>',
  '<span style="font-size:0px"><b style="font-size:2em">HIDDEN</b></span>',
  '<span style="FONT-SIZE: 1px">HIDDEN</span>',
  '<span style="visibility:hidden">HIDDEN</span>',
  '<span style="opacity:0">HIDDEN</span>',
  '<div style="max-height:0;overflow:hidden">HIDDEN</div>',
  '<span style="color:#fff">HIDDEN</span>',
  '<span style="color:#fefefe !important">HIDDEN</span>',
  '<span style="color:rgb(255, 255, 255)">HIDDEN</span>',
  '<span style="color:transparent">HIDDEN</span>',
  '<font color="white">HIDDEN</font>',
  '<div style="background:#000000"><span>HIDDEN</span></div>',
  '<style>.x{display:none}</style><div class="a x">HIDDEN</div>',
])('nobody sees what %s says', (hidden) => {
  expect(shown(`<p>Before</p>${hidden}<p>After</p>`)).toBe('Before\n\nAfter');
});

// A size in px stands by itself, unlike one in em. Over a picture the paper is unknown, so white
// words count as seen.
test.each([
  // Newsletters close the gaps between their boxes so.
  '<div style="font-size:0"><p style="font-size:14px">Shown</p></div>',
  '<table bgcolor="#222222"><tr><td style="color:#ffffff">Shown</td></tr></table>',
  '<div style="background:url(https://a.example/x.png)"><span style="color:#fff">Shown</span></div>',
  '<style>@media (max-width:600px){.x{display:none}}</style><div class="x">Shown</div>',
  '<div style="visibility:hidden"><p style="visibility:visible">Shown</p></div>',
  '<br><img alt="x" style="display:none"><p>Shown</p>',
])('people see what %s says', (html) => {
  expect(shown(html)).toBe('Shown');
});

test('a long e-mail is read up to where it is enough', () => {
  // Four times five characters make 20, so the last space stays: the cut does not trim.
  expect(shown(`<p>${'word '.repeat(1000)}</p>`.repeat(50), 20)).toBe('word word word word ');
  expect(shownText({ text: 'the plain part', html: null }, 9)).toBe('the plain');
});

test.each([
  [
    'web mail',
    '<p>New</p><div class="gmail_quote"><div>Am Montag schrieb a:</div><blockquote>OLD</blockquote></div>',
  ],
  ['a phone', '<p>New</p><blockquote type="cite">OLD</blockquote>'],
  [
    'office mail',
    '<p>New</p><div id="appendonsend"></div><hr><div id="divRplyFwdMsg">Von: a</div><p>OLD</p>',
  ],
  [
    'a mail program in German',
    '<p>New</p><p><b>Von:</b> a<br><b>Gesendet:</b> b<br><b>An:</b> c<br><b>Betreff:</b> d</p><p>OLD</p>',
  ],
  [
    'web mail, below the question',
    '<div>On Tue, Service wrote:</div><div class="gmail_quote"><blockquote class="gmail_quote">OLD?</blockquote><div>New</div></div>',
  ],
  [
    'a program of its own',
    '<p>New</p><p>Ann, a@b.example, schrieb am 3.6.2024:</p><blockquote>OLD</blockquote>',
  ],
])('of an answer from %s its writer said no more than is new', (_, html) => {
  expect(ownWords({ text: 'New\nOLD', html: cleanHtml(html)?.html ?? '' }, 1000)).toBe('New');
});

// Without HTML the text reaches `ownText` whole, so its marks and header lines alone tell old from
// new.
test.each([
  ['New\n\n> OLD\n> OLD'],
  ['> OLD\n\nNew'],
  ['New\n\nDe : a\nEnvoyé : b\nÀ : c\nObjet : d\n\nOLD'],
  ['New\n\nOn 3 June 2024, a wrote:\nOLD'],
])('of %j its writer said no more than is new', (text) => {
  expect(ownWords({ text, html: null }, 1000)).toBe('New');
});
