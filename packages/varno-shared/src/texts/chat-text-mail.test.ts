/*
 * Checks both forms of the mail that chatTextToMail makes: the words in full, the HTML by the
 * pieces that matter.
 */
import { expect, test } from 'vitest';
import { chatTextToMail } from './chat-text-mail.ts';

test.each([
  ['*Hello* _Helen_,\nwe come <today>.', 'Hello Helen,\nwe come <today>.'],
  ['- one\n- ~two~\n\n3. three\n4. four', '- one\n- two\n\n3. three\n4. four'],
  ['> Could you\n> come?\nYes: https://a.example/b_c', '> Could you\n> come?\n\nYes: https://a.example/b_c'],
  ['| Day | Time |\n|---|---:|\n| Mon | `10` |', 'Day | Time\nMon | 10'],
])('%j reads well in plain words', (typed, words) => {
  expect(chatTextToMail(typed).text).toBe(words);
});

// The typed address ends at its double quote, so the rest of that line has to come out as text and
// not as part of the link's attribute.
test('formatting becomes HTML, and nothing that somebody typed does', () => {
  const { html } = chatTextToMail(
    '*Hi* <b>you</b>\nwww.a.example/?q="1"&b or ann@a.example\n\n```\n<i>\n```\n\n- one',
  );
  expect(html).toContain('<strong>Hi</strong> &lt;b&gt;you&lt;/b&gt;<br>');
  expect(html).toContain('<a href="https://www.a.example/?q=" ');
  expect(html).toContain('<a href="mailto:ann@a.example" ');
  expect(html).toContain('&lt;i&gt;</pre>');
  expect(html).toContain('<li>one</li>');
});
