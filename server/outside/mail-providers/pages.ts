/*
 * Builds the page on which a person allows access and the one on which they take it back. Both put
 * scopes into words in the same way and post to the address they are shown at, where the routes
 * act on the answer. Nothing is stored here: the consent page carries the request along in its
 * form, and the account page shows the grants it is handed.
 */
import { html } from 'hono/html';
import type { ConsentProvider } from '#shared/vocabulary/mailboxes.ts';
import { card } from '../halvo-account/card.ts';
import type { Grant } from './grants.ts';

/**
 * The Record type makes the compiler ask for a name here when a provider is added.
 */
const NAMES: Record<ConsentProvider, string> = { google: 'Google', microsoft: 'Microsoft' };

/** In the words of a person. What is not among them is shown as it was asked for. */
const SCOPES: Readonly<Record<string, string>> = {
  'https://mail.google.com/': 'Read, sort and send the email of this account',
  'https://outlook.office.com/IMAP.AccessAsUser.All': 'Read and sort the email of this account',
  'https://graph.microsoft.com/Mail.Send': 'Send email from this account',
  'https://www.googleapis.com/auth/calendar.events': 'See and edit events in this calendar',
  'https://graph.microsoft.com/Calendars.Read': 'See events in this calendar',
};
/** Who it is, and that it lasts: providers do not speak of these. */
const UNSPOKEN = ['openid', 'email', 'profile', 'offline_access'];

/**
 * Scopes come as one string with spaces between them. The filter also drops the empty pieces that
 * a missing scope or a double space leaves: 'openid Custom.Read' gives just 'Custom.Read'.
 */
const wordsFor = (scopes: string | null) =>
  (scopes ?? '')
    .split(' ')
    .filter((scope) => scope && !UNSPOKEN.includes(scope))
    .map((scope) => SCOPES[scope] ?? scope);

/** Where somebody allows Halvo Varno what it asks for, or does not. */
export function consentPage(provider: ConsentProvider, visit: URLSearchParams) {
  const name = NAMES[provider];
  // The hidden field holds the whole query as text, which the POST parses again for the redirect
  // address, state and challenge. The buttons share the name decision, so the one pressed sets the
  // answer. formnovalidate lets people refuse without filling in the required address.
  return card(
    name,
    `Sign in to ${name}`,
    html`<p>This page stands in for ${name} on your own computer. Any address has an account here.</p>
      <form method="post" action="/mail-providers/${provider}/consent">
        <input type="hidden" name="visit" value="${visit}" />
        <label>
          Email address
          <input name="account" type="email" autocomplete="off" required value="${visit.get('login_hint') ?? ''}" />
        </label>
        <div class="asks">
          <p>Halvo Varno asks to:</p>
          <ul>
            ${wordsFor(visit.get('scope')).map((words) => html`<li>${words}</li>`)}
          </ul>
        </div>
        <button class="go" name="decision" value="allow">Allow</button>
        <button class="other" name="decision" value="refuse" formnovalidate>Cancel</button>
        ${
          provider === 'microsoft'
            ? html`<button class="other" name="decision" value="administrator" formnovalidate>
                An administrator has to allow it first
              </button>`
            : ''
        }
      </form>`,
  );
}

/** Where people see what they allowed, and take it back. */
export function accountPage(provider: ConsentProvider, grants: readonly Grant[]) {
  const name = NAMES[provider];
  // One form serves all grants: each button has the id of its grant as value, and only the pressed
  // one is sent.
  return card(
    name,
    'Connected apps',
    grants.length === 0
      ? html`<p>Nobody has connected an account yet.</p>`
      : html`<form method="post" action="/mail-providers/${provider}/account">
          ${grants.map(
            ({ id, account, scopes }) =>
              html`<p><b>${account}</b><br />Halvo Varno: ${wordsFor(scopes).join(', ')}</p>
                <button class="other" name="grant" value="${id}">Take back</button>`,
          )}
        </form>`,
  );
}
