/*
 * Checks `inEnglish` from two sides. A table pairs German and Arabic sentences with the exact
 * English they must become, or with undefined where they must be refused. A second test takes the
 * examples out of the translated texts and expects the same function to understand them.
 */
import { expect, test } from 'vitest';
import { inEnglish } from './in-english.ts';

// The last rows expect a refusal: "alles" names no tickets, "irgendwann" is no known time, and
// English is for the other rules.
test.each([
  ['Gib Anna die Tickets zur Abrechnung', 'give all tickets about Abrechnung to Anna'],
  ['Bitte gib die Heizungstickets an Ben Marlow.', 'give all tickets about Heizung to Ben Marlow'],
  ['Gib Ben Marlow die Rechnungen', 'give all tickets about Rechnung to Ben Marlow'],
  ['Weise Ben das Ticket 12 zu', 'give #12 to Ben'],
  ['gib es mir', 'give this to me'],
  ['Schließe alle Tickets von Lakeside', 'mark all tickets from Lakeside done'],
  ['Markiere #12 als erledigt', 'mark #12 done'],
  ['Zeig mir die dringenden Tickets', 'show all urgent tickets'],
  [
    'Antworte Helen Ashworth: Wir kommen am Montag',
    'reply to everyone from Helen Ashworth: Wir kommen am Montag',
  ],
  ['Erinnere mich morgen an #12', 'remind me about #12 tomorrow'],
  ['Wann bin ich nächste Woche frei?', 'when am I free next week'],
  ['Was steht heute an?', 'what do I have planned today'],
  ['gib sie Maya', 'give them to Maya'],
  ['Stelle sie bis Montag zurück', 'snooze them until Monday'],
  ['Räum meinen Posteingang auf', 'sort my inbox'],
  ['أسندها إلى مايا', 'give it to مايا'],
  ['أجّلها حتى الاثنين', 'snooze it until Monday'],
  ['أعط تذاكر الفواتير إلى آنا', 'give all tickets about الفواتير to آنا'],
  ['أغلق التذكرة رقم ١٢', 'mark #12 done'],
  ['متى أكون متاحًا الأسبوع القادم؟', 'when am I free next week'],
  ['Schließe alles', undefined],
  ['Schließe alles außer dem letzten', undefined],
  ['Erinnere mich irgendwann an #12', undefined],
  ['Give the boiler tickets to Ben', undefined],
])('%s', (said, english) => {
  expect(inEnglish(said)?.words).toBe(english);
});

/** What the refusals offer to somebody who reads them in another language. */
test.each(['de', 'ar'])('the examples in the texts of %s are understood', async (language) => {
  const texts = (await import(`../../../../web/words/${language}.json`)) as {
    default: Record<string, string>;
  };
  const offered = Object.entries(texts.default).filter(([key]) =>
    /“Give the \w+ (?:tickets )?to \w+”/.test(key),
  );
  // Without this count, a reworded English key could leave the loop below empty, and the test
  // would pass having checked nothing.
  expect(offered.length).toBe(2);
  for (const [, text] of offered) {
    // German opens a quotation with „ and closes it with “, so “ stands in both sets. Without a
    // quoted example the sentence is empty, which is not understood, and the test fails.
    const [, example = ''] = /[„“](.+?)[“”]/.exec(text) ?? [];
    expect(inEnglish(example)?.words).toMatch(/^give all tickets about \S+ to \S+$/);
  }
});
