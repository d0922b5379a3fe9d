/** What the CRM's page and the app in its frame say to each other. */
const frame = document.querySelector('iframe');
/**
 * The frame's `src` holds a path and a query too, but message events carry just an origin, so this
 * is cut down to the form in which both directions can be compared.
 */
const varno = new URL(frame.src).origin;
/**
 * Passing the origin makes the browser drop the message when the frame has moved to another site,
 * so tokens are not delivered there.
 */
const tell = (message) => frame.contentWindow.postMessage({ v: 1, ...message }, varno);
const note = (text) => {
  document.querySelector('output').textContent = text;
};

/**
 * A refusal becomes `undefined` instead of an error. Spreading that adds no fields, and the share
 * handler tells the two outcomes apart by it.
 */
const ask = async (path, body) => {
  const answer = await fetch(`/halvo-crm/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });
  return answer.ok ? answer.json() : undefined;
};

const NEWS = {
  mention: 'Somebody mentioned you',
  direct: 'A message for you',
  thread_reply: 'A reply in a thread',
  ticket_discussion: 'The team discusses a ticket',
  assigned: 'A ticket is yours now',
};

/** What the app asks for or tells, by type. */
const hears = {
  'varno:ready': ({ signedIn }) => {
    note(signedIn ? 'Halvo Varno is ready.' : 'Sign in to Halvo Varno.');
    // The width is read once, when the app reports ready: 699 pixels gives `phone`, 700 gives
    // `desktop`. Resizing later sends nothing.
    tell({ type: 'crm:hello', theme: 'linen', mode: innerWidth < 700 ? 'phone' : 'desktop' });
  },
  'varno:share-request': async ({ requestId, kind, id }) => {
    const shared = await ask('shares', { kind, id });
    // The app's `requestId` goes back with either answer, so that it can match the reply to its
    // question.
    tell(
      shared
        ? { type: 'crm:share', requestId, ...shared }
        : { type: 'crm:share-refused', requestId, reason: 'not_found' },
    );
  },
  'varno:badge': ({ count }) => {
    document.title = `${count ? `(${count}) ` : ''}Halvo Varno · Halvo CRM`;
  },
  'varno:signed-in': () => note('You are signed in to Halvo Varno.'),
  'varno:nav': ({ path }) => {
    frame.title = `Halvo Varno: ${path}`;
  },
  'varno:notify': ({ id, kind, conversationId, ticketId }) => {
    const news = document.createElement('button');
    news.textContent = NEWS[kind];
    news.addEventListener('click', () => {
      tell({ type: 'crm:open-notification', id, conversationId, ticketId });
      news.remove();
    });
    // Placed directly after the output, so the newest notice stands first. Each stays until it is
    // clicked.
    document.querySelector('output').after(news);
  },
  'varno:open-crm': ({ path }) => location.assign(path),
  'varno:compose-done': ({ sent }) => note(sent ? 'The email was sent.' : 'The email was not sent.'),
};

addEventListener('message', ({ source, origin, data }) => {
  // Both checks are needed: the window must be the frame's, and it must still show the app's
  // origin. Types without a handler are ignored.
  if (source === frame.contentWindow && origin === varno && data?.v === 1) void hears[data.type]?.(data);
});

/** What the buttons beside the frame do. */
const does = {
  // `requestId` is null because the user began this share here, not the app.
  share: async ({ kind, id }) =>
    tell({ type: 'crm:share', requestId: null, ...(await ask('shares', { kind, id })) }),
  discuss: async ({ kind, id }) => tell({ type: 'crm:discuss', ...(await ask('shares', { kind, id })) }),
  email: async ({ kind, id }) => tell({ type: 'crm:compose-email', ...(await ask('emails', { kind, id })) }),
  tickets: ({ client }) => tell({ type: 'crm:open-client', clientId: client }),
  'new-ticket': ({ client, name }) =>
    tell({ type: 'crm:new-ticket', clientId: client, clientName: name, subject: '' }),
  call: ({ tel, name }) => tell({ type: 'crm:contact', kind: 'call', tel, label: name }),
  text: ({ tel, name }) => tell({ type: 'crm:contact', kind: 'text', tel, label: name }),
  write: ({ client, name, email }) =>
    tell({ type: 'crm:new-email', to: email, clientId: client, clientName: name }),
};

document.addEventListener('click', ({ target }) => {
  const action = target.closest('[data-do]')?.dataset.do;
  // The nearest `data-id` comes first, since share and email rows lie inside a client's block.
  // Buttons outside such a row fall back to that block, which carries `client`, `name`, `email`
  // and `tel`.
  if (action) void does[action]?.((target.closest('[data-id]') ?? target.closest('[data-client]')).dataset);
});

document.addEventListener('dragstart', ({ target, dataTransfer }) => {
  const { kind, id, title } = target.dataset;
  // `setData` takes strings alone, hence the JSON.
  dataTransfer.setData('application/x-halvo-crm-share', JSON.stringify({ v: 1, kind, id, title }));
  dataTransfer.effectAllowed = 'copy';
});
