import { html } from 'hono/html';
import type { SignInIntent } from '#shared/vocabulary/sign-in.ts';
import { type Content, card } from './card.ts';
import { SHORTEST_PASSWORD } from './passwords.ts';

export type AccountPerson = { id: string; name: string; email: string; about: string };

/** What the app wants, and by which word it knows its own visit. */
export type Visit = { state: string; intent: SignInIntent };

/** What was typed, and why it did not do. */
export type Typed = { problem?: string; name?: string; email?: string };

/** Choosing who to be, among the people of this computer. */
export function choosePersonPage(visit: Visit, people: readonly AccountPerson[], typed?: Typed) {
  return page(
    'Who are you today?',
    html`<p>These people live on your own computer, so none of them needs a password.</p>
      <form method="post" action="/halvo-account/sign-in">
        ${hidden(visit)}
        ${people.map(
          (person) =>
            html`<button class="person" name="person" value="${person.id}">${aboutPerson(person)}</button>`,
        )}
        ${confirmElsewhere}
      </form>
      <hr />
      <p>Or sign in with an account of your own.</p>
      ${passwordForm(visit, typed)}`,
  );
}

/** For everyone who comes from elsewhere. */
export const passwordPage = (visit: Visit, typed?: Typed) => page('Sign in', passwordForm(visit, typed));

const passwordForm = (visit: Visit, { problem, email = '' }: Typed = {}) =>
  html`${trouble(problem)}
    <form method="post" action="/halvo-account/sign-in">
      ${hidden(visit)}
      <label>Email address <input name="email" type="email" autocomplete="username" required value="${email}" /></label>
      <label>Password <input name="password" type="password" autocomplete="current-password" required /></label>
      ${confirmElsewhere}
      <button class="go">Sign in</button>
    </form>
    <a class="other" href="/halvo-account/new?${new URLSearchParams(visit)}">Create a Halvo Account</a>`;

/** The real service asks by itself when something about a sign-in is new to it. */
const confirmElsewhere = html`<label class="tick">
  <input type="checkbox" name="confirm" value="1" />
  Confirm it on a device where I am signed in
</label>`;

const ENDED = {
  wrong_number: 'Another number was pressed on your other device, so this sign-in was refused.',
  denied: 'This sign-in was refused on your other device.',
  ended: 'Nobody answered in time.',
};

/** While the person confirms a sign-in somewhere else. It goes on by itself. */
export function approvalPage(
  visit: Visit,
  signIn: { state: keyof typeof ENDED | 'waiting' | 'approved'; number: number } | undefined,
) {
  const state = signIn?.state ?? 'ended';
  if (signIn && (state === 'waiting' || state === 'approved')) {
    return page(
      'Confirm on your other device',
      html`<p>Open Halvo Varno where you are signed in, and tap this number.</p>
        <strong class="number">${signIn.number}</strong>
        <p role="status">This page goes on by itself.</p>
        <script>
          const look = async () => {
            const answer = await fetch('/halvo-account/approval/state' + location.search).catch(() => null);
            const state = answer?.ok && (await answer.json()).state;
            if (state && state !== 'waiting') location.reload();
            else setTimeout(look, 1000);
          };
          setTimeout(look, 1000);
        </script>`,
    );
  }
  return page(
    'Not signed in',
    html`<p role="status">${ENDED[state as keyof typeof ENDED]}</p>
      <a class="go" href="/halvo-account/sign-in?${new URLSearchParams(visit)}">Try again</a>`,
  );
}

/** An account for somebody who has none. */
export function newAccountPage(visit: Visit, { problem, name = '', email = '' }: Typed = {}) {
  return page(
    'Create a Halvo Account',
    html`${trouble(problem)}
      <form method="post" action="/halvo-account/new">
        ${hidden(visit)}
        <label>Your name <input name="name" autocomplete="name" required maxlength="80" value="${name}" /></label>
        <label>Email address <input name="email" type="email" autocomplete="username" required value="${email}" /></label>
        <label>
          Password, at least ${SHORTEST_PASSWORD} characters
          <input name="password" type="password" autocomplete="new-password" required minlength="${SHORTEST_PASSWORD}" />
        </label>
        <button class="go">Create account</button>
      </form>
      <a class="other" href="/halvo-account/sign-in?${new URLSearchParams(visit)}">I have an account</a>`,
  );
}

/** After the first sign-in, with a password that a colleague handed over. `secret`: tells who it is. */
export function ownPasswordPage(visit: Visit, secret: string, problem?: string) {
  return page(
    'Choose your own password',
    html`<p>The one you were given was only for this first time. Nobody else knows the one you choose now.</p>
      ${trouble(problem)}
      <form method="post" action="/halvo-account/own-password">
        ${hidden(visit)}
        <input type="hidden" name="secret" value="${secret}" />
        <label>
          Password, at least ${SHORTEST_PASSWORD} characters
          <input name="password" type="password" autocomplete="new-password" required minlength="${SHORTEST_PASSWORD}" autofocus />
        </label>
        <button class="go">Save and go on</button>
      </form>
      <a class="other" href="/halvo-account/sign-in?${new URLSearchParams(visit)}">Sign in once more</a>`,
  );
}

const trouble = (problem?: string) => (problem ? html`<p class="problem" role="alert">${problem}</p>` : '');

const CONFIRMATIONS = {
  reauth: 'Halvo Varno asks again before something that matters. Here a press is enough.',
  mfa: 'Halvo Account would ask for the six digits of your authenticator app now. Here a press is enough.',
};

/** Confirming that it is still the same person. */
export function confirmPersonPage(visit: Visit, person: AccountPerson) {
  return page(
    'Is it you?',
    html`<p>${CONFIRMATIONS[visit.intent === 'mfa' ? 'mfa' : 'reauth']}</p>
      <div class="person">${aboutPerson(person, html`<small>${person.email}</small>`)}</div>
      <form method="post" action="/halvo-account/sign-in">
        ${hidden(visit)}
        <button class="go" name="person" value="${person.id}">Yes, it is me</button>
      </form>
      <a class="other" href="/halvo-account/sign-in?${new URLSearchParams({ ...visit, other: '1' })}">I am somebody else</a>`,
  );
}

/** The person's own page at the account service. */
export function accountPage(person: AccountPerson) {
  return page(
    'Your Halvo Account',
    html`<p>Your name and address in every Halvo app.</p>
      <div class="person">${aboutPerson(person, html`<small>${person.email}</small>`)}</div>
      <a class="go" href="/app">Back to Halvo Varno</a>`,
  );
}

function aboutPerson({ name, about }: AccountPerson, more: Content | '' = '') {
  const initials = name.replace(/^(.).* (.).*$/u, '$1$2');
  return html`<span class="avatar" aria-hidden="true">${initials}</span>
    <span><b>${name}</b> <small>${about || 'No organization yet'}</small>${more}</span>`;
}

const hidden = ({ state, intent }: Visit) =>
  html`<input type="hidden" name="state" value="${state}" /><input type="hidden" name="intent" value="${intent}" />`;

const page = (title: string, content: Content) => card('Halvo Account', title, content, SIGN);

const SIGN = html`<svg viewBox="0 0 24 24" aria-hidden="true">
    <path d="M7.2 2.3h9.6a5.2 5.2 0 0 1 5.2 5.2v5.8a5.2 5.2 0 0 1-5.2 5.2h-3.7l-4.7 3.7c-.75.6-1.8.07-1.8-.85v-2.9A5.2 5.2 0 0 1 2 13.3V7.5a5.2 5.2 0 0 1 5.2-5.2Z" />
    <path d="m7.3 8.3 3.7 3.7a1.4 1.4 0 0 0 2 0l3.7-3.7" />
  </svg>
  <span>Halvo <span>Account</span></span>`;
