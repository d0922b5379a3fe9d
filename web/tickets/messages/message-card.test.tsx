/*
 * Renders whole message cards and checks what each reads as and which buttons it offers. `sent` is
 * a complete outgoing e-mail, and the cases lay just the fields they are about over it, so a
 * difference in the card comes from those. `show` has to run before `actions`, which reads the
 * buttons from the screen that `show` has filled.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import type { FileInfo } from '#shared/records/files.ts';
import type { Me } from '#shared/records/me.ts';
import type { Attachment, TicketMessage } from '#shared/records/messages.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { TicketMessageCard } from './message-card.tsx';

/**
 * Delivered and written by a colleague, so by itself it gets no delivery note and can be recalled.
 * Its time is the moment of loading, which is why the recalled case can expect “just now”.
 */
const sent: TicketMessage = {
  id: 'm',
  kind: 'out',
  via: 'email',
  at: new Date().toISOString(),
  subject: 'Boiler',
  text: 'Hello',
  html: null,
  from: { name: null, email: null },
  to: ['helen@mail.example'],
  cc: [],
  bcc: [],
  author: { membershipId: 'ann', name: 'Ann' },
  byQimo: false,
  autoReply: false,
  sentOutside: false,
  historic: false,
  delivery: 'sent',
  deliveryError: null,
  locked: null,
  recalled: null,
  fileLink: null,
  reactions: [],
  attachments: [],
};
/**
 * Laid over `sent`, which still gives the rest, such as the channel, the subject and the text.
 */
const received: Partial<TicketMessage> = {
  kind: 'in',
  delivery: null,
  author: null,
  from: { name: 'Helen', email: 'helen@mail.example' },
};

function show(message: Partial<TicketMessage>, mayReply = true): string {
  // Has only two of the fields of `Me`, so the cast must go through `unknown`. A component in the
  // card that starts to read another one finds undefined there.
  const me = { user: { displayName: 'Ann' }, organization: null } as unknown as Me;
  render(
    <QueryClientProvider client={new QueryClient()}>
      <MemoryRouter>
        <MeProvider me={me} refresh={async () => {}}>
          <TicketMessageCard message={{ ...sent, ...message }} ticketId="t" mayReply={mayReply} />
        </MeProvider>
      </MemoryRouter>
    </QueryClientProvider>,
  );
  // Throws unless there is exactly one article, so a test can show one card at a time.
  // `textContent` puts nothing between elements, hence expected texts like “Annemailed”.
  return screen.getByRole('article').textContent;
}
/** Beside printing, which every e-mail can be. */
const actions = () =>
  screen
    .queryAllByRole('button')
    .map(({ title, textContent }) => title || textContent)
    .filter((name) => name !== 'Print');

// In each row the text is a part that the card must contain, while the actions are the complete
// list in its order. An empty list therefore says that nothing but printing is offered, as for an
// e-mail still on its way or one already recalled.
test.each<[what: string, message: Partial<TicketMessage>, text: string, actions: string[]]>([
  [
    'a sent e-mail',
    { cc: ['mia@mail.example'] },
    'Annemailed helen@mail.example, copy to mia@mail.example',
    ['Recall'],
  ],
  ['one on its way', { delivery: null }, 'Sending…', []],
  ['one from the mailbox’s own app', { delivery: null, sentOutside: true }, 'Sent outside Halvo Varno', []],
  ['an automatic reply', { autoReply: true, author: null }, 'Automatic reply', []],
  [
    'one that failed for a new reason',
    { delivery: 'failed', deliveryError: 'x' },
    'Something went wrong',
    ['Try again'],
  ],
  [
    'one that bounced without a reason',
    { delivery: 'bounced' },
    'Not deliveredThe customer’s mail server refused it.',
    ['Recall'],
  ],
  [
    'a copy that bounced',
    { delivery: 'bounced', deliveryError: 'cc_bounced' },
    'Copy not delivered',
    ['Recall'],
  ],
  ['one marked as spam', { delivery: 'complained' }, 'Marked as spam', ['Recall']],
  [
    'a recalled one',
    { recalled: { by: null, at: sent.at, followedUp: false } },
    'Recalled by Former member just now.',
    [],
  ],
  ['a customer’s e-mail', received, 'Helen<helen@mail.example>', ['React']],
  ['a visitor’s chat', { ...received, via: 'chat', from: { name: null, email: null } }, 'Unknown sender', []],
  ['an e-mail without words', { ...received, text: '' }, '(no text)', ['React']],
  [
    'an answer with the question below',
    { text: 'Yes\n\n> Today?' },
    'YesShow earlier messages> Today?',
    ['Recall', 'Show earlier messages'],
  ],
])('%s', (_, message, text, offered) => {
  expect(show(message)).toContain(text);
  expect(actions()).toEqual(offered);
});

test('who may not answer customers reads what became of an e-mail, and can do nothing about it', () => {
  // The note about a failure does not depend on `mayReply`, only its button does. So the reason is
  // still read, while trying again and recalling are gone.
  expect(show({ delivery: 'failed', deliveryError: 'too_big' }, false)).toContain('The email is too big');
  expect(actions()).toEqual([]);
});

test('a picture inside an e-mail is listed for as long as it cannot show there', () => {
  // By default a picture that the HTML can show: inline, viewable and through its scan. The cases
  // below spoil one of these at a time.
  const picture = (name: string, file: Partial<FileInfo>): Attachment => ({
    file: { id: name, name, size: 1, kind: 'png', scan: 'clean', viewable: true, ...file },
    name,
    size: 1,
    note: null,
    inline: true,
  });
  // A size of 0 is left out, so in the card's text the note follows the name directly.
  const lost = {
    file: null,
    name: 'setup.exe',
    size: 0,
    note: 'Not kept: programs can do harm.',
    inline: false,
  };
  const attachments = [
    picture('shown.png', {}),
    picture('unchecked.png', { scan: 'pending' }),
    picture('broken.png', { viewable: false }),
    lost,
  ];
  // The HTML is what makes the difference here: without it shown.png would be listed as well.
  const text = show({ ...received, html: '<p>Hello</p>', attachments });
  expect(text).not.toContain('shown.png');
  expect(text).toContain('broken.png');
  expect(text).toContain('setup.exeNot kept: programs can do harm.');
});
