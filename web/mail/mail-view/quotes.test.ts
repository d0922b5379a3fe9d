/*
 * Builds small e-mails as HTML, runs markQuotes on them and compares the text that is left once
 * the marked elements are gone. The tables go from what has to fold, through answers that must
 * stay readable around an old message, to mails where nothing may be hidden. Each check goes
 * through shownOf, so it covers the reading of lines, the choice of what folds and the marking
 * together.
 */
import { expect, test } from 'vitest';
import { quoteSamples } from '#shared/vocabulary/quote-samples.ts';
import { mailQuoteClass, markQuotes } from './quotes.ts';

/** What still shows once the earlier messages are folded, or all of it where there is nothing to fold. */
function shownOf(html: string): string {
  const mail = document.createElement('div');
  mail.innerHTML = html;
  // Nothing is marked when canFold is false, so the whole text stays. Removing inside the loop
  // works because querySelectorAll gives a fixed list.
  if (markQuotes(mail).canFold)
    for (const quote of mail.querySelectorAll(`.${mailQuoteClass}`)) quote.remove();
  // textContent puts nothing between blocks, which is why the tables expect run-together text such
  // as 'NewMine'.
  return mail.textContent.trim();
}

test.each([
  ['web mail', 'New<br><br><div class="gmail_quote">old</div>'],
  ['a phone', '<div>New</div><blockquote type="cite">old</blockquote>'],
  ['office mail', 'New<div id="appendonsend"></div><hr><div id="divRplyFwdMsg">From: a</div><div>old</div>'],
  [
    'a mail program',
    '<p>New</p><div class="moz-cite-prefix">On Monday, a wrote:</div><p></p><blockquote>old</blockquote>',
  ],
  [
    'a header in text',
    '<div><p>New</p><div><p><b>From:</b> a<br><b>Sent:</b> b<br><b>To:</b> c<br><b>Subject:</b> d</p></div><p>old</p></div><p>old</p>',
  ],
])('an answer from %s folds what it answers', (_, html) => {
  expect(shownOf(html)).toBe('New');
});

/**
 * Each paragraph is read as a line of its own, so this is an old message of twenty lines.
 */
const long = '<p>old</p>'.repeat(20);
test.each([
  [
    'below each question',
    '<div>On Tue, Service wrote:</div><div class="gmail_quote"><blockquote class="gmail_quote">Which day?</blockquote><div>Tuesday.</div></div>',
    'On Tue, Service wrote:Which day?Tuesday.',
  ],
  [
    'below a long message',
    `<div class="gmail_quote"><div class="gmail_attr">Kirjoitti:</div><blockquote>${long}</blockquote>New</div>`,
    'New',
  ],
  [
    'around it',
    `New<div class="protonmail_quote">Ann wrote on 3 June 2024:<br><blockquote type="cite">${long}</blockquote></div>-- <br>Kim`,
    'New-- Kim',
  ],
  ['in a step of its own', '<p>New</p><blockquote style="margin-left:40px">Mine</blockquote>', 'NewMine'],
  [
    'above what another program marks in part',
    '<p>New</p><div><p>Von: a<br>Datum: b<br>An: c<br>Betreff: d</p><p>old</p><div class="gmail_quote">old</div></div>',
    'New',
  ],
])('what customers write %s shows', (_, html, shown) => {
  expect(shownOf(html)).toBe(shown);
});

test.each(Object.values(quoteSamples).flat())('the head %s is known', (...lines) => {
  // Escaping '<' keeps an address in angle brackets as text; otherwise it would be parsed as a tag
  // and vanish.
  const head = lines.map((line) => line.replaceAll('<', '&lt;')).join('<br>');
  expect(shownOf(`<p>New</p><p>${head}</p><p>old</p>`)).toBe('New');
});

// The last header has a no-break space and a line break before its colon. Reading turns such a run
// into one space, so 'Objet&nbsp;\n  : d' becomes 'Objet : d'.
test.each([
  'De : a<br>Envoyé : b<br>À : c<br>Objet : d',
  'Von: a<br>Gesendet: b<br>An: c<br>Betreff: d',
  'De: a<br>Enviado: b<br>Para: c<br>Asunto: d',
  'Van: a<br>Verzonden: b<br>Aan: c<br>Onderwerp: d',
  'Da: a<br>Inviato: b<br>A: c<br>Oggetto: d',
  'Od: a<br>Data: b<br>Do: c<br>Temat: d',
  'От: a<br>Отправлено: b<br>Кому: c<br>Тема: d',
  'Från: a<br>Date: b<br>Till: c<br>Ämne: d',
  'De : a<br>Envoyé : b<br>À : c<br>Objet&nbsp;\n  : d',
])('the header %s is known', (header) => {
  expect(shownOf(`<p>New</p><p>${header}</p><p>old</p>`)).toBe('New');
});

test.each([
  ['a letter that speaks of headers', '<p>New</p><p>From: me. To: you.</p>', 'NewFrom: me. To: you.'],
  ['a header in capitals', '<p>New</p><p>FROM: a<br>Sent: b<br>To: c<br>Subject: d</p>', /^NewFROM/],
  ['a forwarded e-mail without a word', '<div class="gmail_quote">old</div><p> </p>', 'old'],
  [
    'a forwarded e-mail that begins with its header',
    '<p>From: a<br>Sent: b<br>To: c<br>Subject: d</p>old',
    /old$/,
  ],
])('%s is never folded', (_, html, shown) => {
  // toMatch takes both kinds of expectation: a string has to occur somewhere in the text, a
  // pattern can also pin its start or end.
  expect(shownOf(html)).toMatch(shown);
});
