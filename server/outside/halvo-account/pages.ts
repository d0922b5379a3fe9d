/*
 * Builds the pages of the account service with hono's html, which escapes the text put into it and
 * leaves nested html as it is. Page functions get what they show as arguments, and `page` wraps
 * the result in the card with its sign and a script against double sending. What must last from
 * one request to the next travels in hidden fields and links: the visit, the secret of somebody
 * half way through, the key of a mailed link. The routes read these fields by name, so names and
 * form actions must change on both sides together. A refused form comes back through its own page
 * function with the problem, but without the password.
 */
import { html } from 'hono/html';
import { settings } from '#server/core/settings.ts';
import { type Content, card } from './card.ts';
import { SHORTEST_PASSWORD } from './passwords.ts';
import type { Visit } from './visits.ts';

/**
 * `about` may be empty; aboutPerson then says that there is no organization yet.
 */
export type AccountPerson = { id: string; name: string; email: string; about: string };

/** What was typed, and why it did not do. */
export type Typed = { problem?: string; name?: string; email?: string };

/** Choosing who to be, among the people of this computer. */
export function choosePersonPage(visit: Visit, people: readonly AccountPerson[], typed?: Typed) {
  // Both forms go to the same route, which tells them apart by the field `person`. Only the button
  // that was pressed sends its value, so one form serves the whole list; the password form has no
  // such field.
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

/**
 * The address is filled in after a refusal, or when confirmPage asks somebody known for their
 * password. The links carry the visit too, so a detour to another page still knows where to go
 * back to.
 */
const passwordForm = (visit: Visit, { problem, email = '' }: Typed = {}) =>
  html`${trouble(problem)}
    <form method="post" action="/halvo-account/sign-in">
      ${hidden(visit)}
      <label>Email address <input name="email" type="email" autocomplete="username" required value="${email}" /></label>
      <label>Password <input name="password" type="password" autocomplete="current-password" required /></label>
      ${confirmElsewhere}
      <button class="go">Sign in</button>
    </form>
    <a class="other" href="/halvo-account/forgotten?${new URLSearchParams(visit)}">Forgot your password?</a>
    <a class="other" href="/halvo-account/new?${new URLSearchParams(visit)}">Create a Halvo Account</a>`;

/** The real service asks by itself when something about a sign-in is new to it. */
const confirmElsewhere = html`<label class="tick">
  <input type="checkbox" name="confirm" value="1" />
  Confirm it on a device where I am signed in
</label>`;

/**
 * The ways a sign-in can end without success. The keys are the states that signInOf reports, so a
 * further one needs its sentence here.
 */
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
  // A secret that no longer leads to a sign-in counts as ended, as it does in the state route.
  const state = signIn?.state ?? 'ended';
  // The script sends the page's own query, with the secret in it, and looks again a second after
  // each answer, so requests do not pile up. A failed fetch counts as no news and is tried again.
  // Any state but waiting reloads the page, and the route then decides: approvedBy leads back to
  // the app, the rest comes here once more. An approved sign-in that still lands here gets this
  // page too, and so another reload a second later.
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
  // What is left is one of the keys of ENDED, which the compiler cannot see, hence the cast. The
  // link keeps the visit but drops the secret, so trying again starts a new sign-in.
  return page(
    'Not signed in',
    html`<p role="status">${ENDED[state as keyof typeof ENDED]}</p>
      <a class="go" href="/halvo-account/sign-in?${new URLSearchParams(visit)}">Try again</a>`,
  );
}

/** An account for somebody who has none. */
export function newAccountPage(visit: Visit, { problem, name = '', email = '' }: Typed = {}) {
  // The invitation field is empty until the script fills it from the browser's storage. Reading
  // that can throw where storage is blocked; the field then stays empty and a code is mailed as
  // usual. The script takes the first form of the document, so no other form may come before this
  // one.
  return page(
    'Create a Halvo Account',
    html`${trouble(problem)}
      <form method="post" action="/halvo-account/new">
        ${hidden(visit)}
        <label>Your name <input name="name" autocomplete="name" required maxlength="80" value="${name}" /></label>
        <label>Email address <input name="email" type="email" autocomplete="username" required value="${email}" /></label>
        ${newPassword()}
        <input type="hidden" name="invitation" />
        <button class="go">Create account</button>
      </form>
      <a class="other" href="${signInLink(visit)}">I have an account</a>
      <script>
        // Whoever comes with an invitation has read what was mailed to them, and needs no code.
        try {
          document.forms[0].invitation.value = sessionStorage.getItem('ketto.invite') ?? '';
        } catch {}
      </script>`,
  );
}

/**
 * The text and minlength share one constant, so they cannot disagree. The browser's check is only
 * a convenience: the routes ask passwordProblem again.
 */
const newPassword = (label = 'Password') => html`<label>
  ${label}, at least ${SHORTEST_PASSWORD} characters
  <input name="password" type="password" autocomplete="new-password" required minlength="${SHORTEST_PASSWORD}" />
</label>`;

/** Whoever came by an e-mail begins at the app. */
const signInLink = (visit: Visit) =>
  visit.state ? `/halvo-account/sign-in?${new URLSearchParams(visit)}` : '/app';

/** Where the server has nobody to send its e-mails. It says the same of every address. */
const whereEmailsLie = () =>
  settings.appMail.smtp === ''
    ? html`<p class="aside">This server sends no emails yet: whoever runs it has yours.</p>`
    : '';

/**
 * No pattern or maximum length, because takeCode ignores case and drops whatever is not a letter
 * or digit: "ABCD-EFGH" and "abcd efgh" both count as "abcdefgh".
 */
const codeField = html`<label>
  Code from the email
  <input name="code" autocomplete="one-time-code" autocapitalize="none" spellcheck="false" required autofocus />
</label>`;

/**
 * `email` is only shown. The route takes the address from the entry that the secret finds.
 */
type CodeAsked = { secret: string; email: string; problem?: string };

/** The last step to an account: its address is proved by what was mailed there. */
export function codePage(visit: Visit, { secret, email, problem }: CodeAsked) {
  // The secret stays the same after a wrong code, so the kept entry and its count of tries go on.
  // Using another address drops it and starts with an empty form.
  return page(
    'Confirm your email address',
    html`<p>We sent an email to <b class="address">${email}</b>. Type the code from it here.</p>
      ${whereEmailsLie()} ${trouble(problem)}
      <form method="post" action="/halvo-account/code">
        ${secretField(visit, secret)} ${codeField}
        <button class="go">Continue</button>
      </form>
      <a class="other" href="/halvo-account/new?${new URLSearchParams(visit)}">Use another address</a>`,
  );
}

/** The same for somebody who has an account whose address nobody has proved. */
export function confirmAddressPage(email: string, problem?: string) {
  // No secret and no visit here: the session tells whose address it is, and afterwards people
  // return to their account page.
  return page(
    'Confirm your email address',
    html`<p>We sent an email to <b class="address">${email}</b>. Type the code from it here.</p>
      ${whereEmailsLie()} ${trouble(problem)}
      <form method="post" action="/halvo-account/confirm">
        ${codeField}
        <button class="go">Confirm</button>
      </form>
      <a class="other" href="/halvo-account">Back to your account</a>`,
  );
}

/**
 * Somebody proved an address with which another account was made, perhaps by a colleague, perhaps by a stranger. `form`: what
 * their answer goes to.
 */
export function whosePage(person: AccountPerson | undefined, form: { action: string; fields: Content }) {
  // The button that was pressed sends `whose`, and only "mine" means yes to the routes. Without a
  // person the box is left out, but the question is still asked.
  return page(
    'Is this you?',
    html`<p>There is an account with your address that nobody has confirmed. Is it yours?</p>
      ${person && html`<div class="person">${aboutPerson(person)}</div>`}
      <form method="post" action="${form.action}">
        ${form.fields}
        <button class="go" name="whose" value="mine">Yes, continue with it</button>
        <button class="other" name="whose" value="new">No, make me an account of my own</button>
      </form>`,
  );
}

/**
 * The two belong together: the secret finds the newcomer, and the visit says where they go once
 * they have their account.
 */
export const secretField = (visit: Visit, secret: string) =>
  html`${hidden(visit)}<input type="hidden" name="secret" value="${secret}" />`;

/**
 * The key as it was mailed. The database has only its hash, so each form on the way to the new
 * password has to carry the key itself.
 */
export const keyField = (key: string) => html`<input type="hidden" name="key" value="${key}" />`;

/** For somebody who forgot their password. */
export function forgottenPage(visit: Visit, { problem, email = '' }: Typed = {}) {
  // The visit lasts as far as linkSentPage. The mailed link carries only its key, so whoever opens
  // it goes on without the visit.
  return page(
    'Forgot your password?',
    html`<p>We send you an email with a link that sets a new one.</p>
      ${trouble(problem)}
      <form method="post" action="/halvo-account/forgotten">
        ${hidden(visit)}
        <label>
          Email address
          <input name="email" type="email" autocomplete="username" required autofocus value="${email}" />
        </label>
        <button class="go">Send me the link</button>
      </form>
      <a class="other" href="${signInLink(visit)}">Back to signing in</a>`,
  );
}

export function linkSentPage(visit: Visit, email: string) {
  return page(
    'Check your inbox',
    html`<p role="status">We sent an email to <b class="address">${email}</b>. Its link works once, for an hour.</p>
      ${whereEmailsLie()}
      <p class="aside">Nothing there after a few minutes? Check your spam folder too.</p>
      <a class="other" href="/halvo-account/forgotten?${new URLSearchParams(visit)}">Try another address</a>
      <a class="other" href="${signInLink(visit)}">Back to signing in</a>`,
  );
}

/**
 * What pageBehind found out about a link, together with what was typed before a refusal.
 */
type NewPassword = {
  key: string;
  email: string;
  problem: string | undefined;
  /** They get an account of their own. */
  isNew: boolean;
  /**
   * Empty at first; after a refusal, what was typed. It is shown only when `isNew` is true.
   */
  name: string;
};

/**
 * `whose` repeats what was decided, so the route comes to the same answer when the password
 * arrives: `isNew` sends "new", and isTheirs does not have to ask again. The hidden username tells
 * password managers which account this is for; the route ignores it and takes the address from the
 * link. Where `isNew` is false, html prints nothing for the name field, and without that field the
 * route demands no name.
 */
export function newPasswordPage({ key, email, problem, isNew, name }: NewPassword) {
  return page(
    isNew ? 'Create a Halvo Account' : 'Choose a new password',
    html`<p>For <b class="address">${email}</b>.</p>
      ${trouble(problem)}
      <form method="post" action="/halvo-account/password">
        ${keyField(key)}
        <input type="hidden" name="whose" value="${isNew ? 'new' : 'mine'}" />
        <input type="hidden" name="username" autocomplete="username" value="${email}" />
        ${
          isNew &&
          html`<label>Your name <input name="name" autocomplete="name" required maxlength="80" value="${name}" /></label>`
        }
        ${newPassword(isNew ? 'Password' : 'New password')}
        <button class="go">Save and continue</button>
      </form>
      ${!isNew && html`<p class="aside">Wherever else you are signed in, you will be signed out.</p>`}`,
  );
}

export function linkEndedPage() {
  // There is no visit to pass on, so both links start afresh: one asks for another mail, the other
  // begins at the app.
  return page(
    'This link no longer works',
    html`<p role="status">Links work once, for an hour. Ask for a new one, or sign in with the password you chose.</p>
      <a class="go" href="/halvo-account/forgotten">Send me a new link</a>
      <a class="other" href="/app">Sign in</a>`,
  );
}

/** After the first sign-in, with a password that a colleague handed over. `secret`: tells who it is. */
export function ownPasswordPage(visit: Visit, secret: string, problem?: string) {
  // The secret leads to the entry in `choosing`, which lasts ten minutes. The route takes it out
  // only once the new password is accepted, so a refused one returns here with the same secret.
  return page(
    'Choose your own password',
    html`<p>The one you were given was only for this first time. Nobody else knows the one you choose now.</p>
      ${trouble(problem)}
      <form method="post" action="/halvo-account/own-password">
        ${hidden(visit)}
        <input type="hidden" name="secret" value="${secret}" />
        ${newPassword()}
        <button class="go">Save and go on</button>
      </form>
      <a class="other" href="/halvo-account/sign-in?${new URLSearchParams(visit)}">Sign in once more</a>`,
  );
}

/**
 * The alert role makes screen readers read the problem out when the page appears. Without a
 * problem nothing is printed, not even an empty paragraph.
 */
const trouble = (problem?: string) => (problem ? html`<p class="problem" role="alert">${problem}</p>` : '');

/**
 * By intent. confirmPersonPage uses the words of reauth for everything that is not mfa.
 */
const CONFIRMATIONS = {
  reauth: 'Halvo Varno asks again before something that matters. Here a press is enough.',
  mfa: 'Halvo Account would ask for the six digits of your authenticator app now. Here a press is enough.',
};

/** Confirming that it is still the same person. */
export function confirmPersonPage(visit: Visit, person: AccountPerson) {
  // The button sends `person`, as choosePersonPage does, and the route checks again that this is
  // somebody without a password and that the request comes from this computer. `other` in the link
  // makes the sign-in route skip this page; without it, somebody still signed in would land here
  // again. There is no box for confirming elsewhere, so a press leads straight back.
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

/**
 * `done` and `problem` tell how the last form went; on a plain visit both are missing.
 */
type Own = { hasPassword: boolean; isProved: boolean; problem?: string; done?: string };

/** The person's own page at the account service. */
export function accountPage(person: AccountPerson, { hasPassword, isProved, problem, done }: Own) {
  // The part for changing the password is left out for people who have none, since it asks for the
  // current one. It is folded away at first, and `open` is set when there is a problem, so that a
  // refused change does not hide its form. A problem with mailing the code opens it too, because
  // both arrive in the same field.
  return page(
    'Your Halvo Account',
    html`<p>Your name and address in every Halvo app.</p>
      <div class="person">${aboutPerson(person, html`<small>${person.email}</small>`)}</div>
      ${done && html`<p role="status">${done}</p>`} ${trouble(problem)}
      ${
        !isProved &&
        html`<form method="post" action="/halvo-account/confirm">
          <p class="aside">Nobody has confirmed this address yet. Until then you cannot set up an organization.</p>
          <button class="other">Confirm my email address</button>
        </form>`
      }
      <a class="go" href="/app">Back to Halvo Varno</a>
      ${
        hasPassword &&
        html`<details ${problem && 'open'}>
          <summary class="other">Change my password</summary>
          <form method="post" action="/halvo-account/change-password">
            <input type="hidden" name="username" autocomplete="username" value="${person.email}" />
            <label>
              Current password
              <input name="before" type="password" autocomplete="current-password" required />
            </label>
            ${newPassword('New password')}
            <button class="go">Change password</button>
          </form>
          <a class="other" href="/halvo-account/forgotten">Forgot your password?</a>
        </details>`
      }`,
  );
}

function aboutPerson({ name, about }: AccountPerson, more: Content | '' = '') {
  // First letter of the first and of the last word: "Anna Maria Lee" becomes "AL", because the
  // greedy part runs on to the last space. A single word does not match and stays whole. The u
  // flag keeps characters made of two code units in one piece.
  const initials = name.replace(/^(.).* (.).*$/u, '$1$2');
  return html`<span class="avatar" aria-hidden="true">${initials}</span>
    <span><b>${name}</b> <small>${about || 'No organization yet'}</small>${more}</span>`;
}

/**
 * The same two names that URLSearchParams writes into the links, so visitOf can read a visit from
 * a form or from a query.
 */
const hidden = ({ state, intent }: Visit) =>
  html`<input type="hidden" name="state" value="${state}" /><input type="hidden" name="intent" value="${intent}" />`;

/**
 * Submit events bubble up to the window, so one listener covers all forms of a page, and after the
 * first sending it stops any other. A form that the browser finds incomplete fires no submit and
 * locks nothing. Going back can bring the page out of the browser's cache with its variables as
 * they were; without the reset on pageshow its forms would stay locked.
 */
const page = (title: string, content: Content) =>
  card(
    'Halvo Account',
    title,
    html`${content}
      <script>
        // What is sent twice by a double click would answer that the first one was there already.
        let isSent = false;
        addEventListener('submit', (event) => (isSent ? event.preventDefault() : (isSent = true)));
        addEventListener('pageshow', () => (isSent = false));
      </script>`,
    SIGN,
  );

/**
 * Stands below `page`, which reads it only when called, after the module has loaded. The drawing
 * is hidden from screen readers because the words next to it say the same.
 */
const SIGN = html`<svg viewBox="0 0 24 24" aria-hidden="true">
    <path d="M7.2 2.3h9.6a5.2 5.2 0 0 1 5.2 5.2v5.8a5.2 5.2 0 0 1-5.2 5.2h-3.7l-4.7 3.7c-.75.6-1.8.07-1.8-.85v-2.9A5.2 5.2 0 0 1 2 13.3V7.5a5.2 5.2 0 0 1 5.2-5.2Z" />
    <path d="m7.3 8.3 3.7 3.7a1.4 1.4 0 0 0 2 0l3.7-3.7" />
  </svg>
  <span>Halvo <span>Account</span></span>`;
