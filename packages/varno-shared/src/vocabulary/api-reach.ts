/** What scripts with a key of the API may ask for, as the reference lists it. Each route there names `key`. */
import { type Word, wordKey } from '../words.ts';

/** `body`: what the request brings, where that is not plain. */
type ReachedRequest = { request: string; body?: string };

/**
 * Each request is one string: the method, a space, then the path, with parts such as `:id` left
 * for the caller to fill in. `body` is a sketch for readers and not JSON that could be parsed:
 * `{"text", "clientKey"}` names keys without values, and `[...]` stands for a list. A request
 * string can occur more than once, so it cannot serve as a unique key: `POST
 * /chat/conversations/:id/messages` stands under messages with `text` and under polls with `poll`.
 * Group names go through `wordKey`, while requests and bodies are plain strings that read the same
 * in every language.
 */
export const API_REACH: readonly { name: Word; requests: readonly ReachedRequest[] }[] = [
  {
    name: wordKey('Channels and messages'),
    requests: [
      { request: 'GET /chat/sidebar' },
      { request: 'GET /chat/channels' },
      { request: 'GET /chat/conversations/:id/messages' },
      { request: 'POST /chat/conversations/:id/messages', body: '{"text", "clientKey"}' },
      { request: 'GET /chat/messages/:id/thread' },
      { request: 'PATCH /chat/messages/:id', body: '{"text"}' },
      { request: 'DELETE /chat/messages/:id' },
      { request: 'POST /chat/messages/:id/reactions', body: '{"emoji"}' },
      { request: 'DELETE /chat/messages/:id/reactions/:emoji' },
      { request: 'GET /chat/conversations/:id/pins' },
      { request: 'POST /chat/messages/:id/pin' },
      { request: 'DELETE /chat/messages/:id/pin' },
    ],
  },
  {
    name: wordKey('Direct messages'),
    requests: [{ request: 'POST /chat/direct', body: '{"membershipIds": [...]}' }],
  },
  {
    name: wordKey('Polls'),
    requests: [
      {
        request: 'POST /chat/conversations/:id/messages',
        body: '{"poll": {"question", "options": [...], "multiple", "anonymous"}, "clientKey"}',
      },
      { request: 'PUT /chat/messages/:id/vote', body: '{"options": [...]}' },
    ],
  },
  {
    name: wordKey('Tickets'),
    requests: [
      { request: 'GET /tickets?view=all' },
      { request: 'GET /tickets/:id' },
      { request: 'PATCH /tickets/:id', body: '{"status"}' },
      { request: 'POST /tickets', body: '{"subject", "details", "clientKey"}' },
      { request: 'POST /tickets/:id/messages', body: '{"kind": "reply", "text", "clientKey"}' },
      { request: 'GET /tickets/:id/discussion' },
      { request: 'POST /tickets/bulk', body: '{"ids": [...], "action"}' },
    ],
  },
  {
    name: wordKey('Files'),
    requests: [{ request: 'POST /files' }, { request: 'GET /files/:id' }],
  },
  {
    name: wordKey('People and search'),
    requests: [
      { request: 'GET /people' },
      { request: 'GET /search?q=…' },
      { request: 'GET /mailboxes' },
      { request: 'GET /categories' },
      { request: 'GET /me' },
    ],
  },
];
