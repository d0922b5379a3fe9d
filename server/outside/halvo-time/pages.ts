/*
 * Builds the pages that people see, from the consent form to clock, connections and time off. Each
 * function returns a card and writes nothing itself, except that hookOf may create a hook when
 * connectionsPage asks for it. The forms and the routes that read them depend on each other
 * through field and button names, so a name changed here must change there too. Forms without an
 * action post to the address of the page they stand on.
 */
import { html } from 'hono/html';
import { timeStatuses, timeStatusLabels } from '#shared/vocabulary/time-tracker.ts';
import { type Content, card } from '../halvo-account/card.ts';
import { type Organization, organizations, peopleOf } from './organizations.ts';
import { hookOf, timeOffOf } from './time-off.ts';

const SITE = 'Halvo Time';

const WHERE = html`<p>This page stands in for Halvo Time on your own computer.</p>`;

export const startPage = () =>
  card(
    SITE,
    'Choose your company',
    html`${WHERE} ${organizations().map(({ id, name }) => html`<p><a href="/halvo-time/${id}/clock">${name}</a></p>`)}`,
  );

/** Where an Owner allows Halvo Varno to see who is on the clock, or does not. */
export function connectPage(visit: URLSearchParams) {
  // The asker names the company by its name, not its id. If no name is equal to it, no option is
  // marked and the browser shows the first. The visit travels on whole in a hidden field, so the
  // answer can still find its state and redirect address.
  const wanted = visit.get('organization');
  return card(
    SITE,
    'Connect Halvo Varno',
    html`${WHERE}
      <form method="post" action="/halvo-time/connect">
        <input type="hidden" name="visit" value="${visit}" />
        <label>
          Company
          <select name="organization">
            ${organizations().map(
              ({ id, name }) =>
                html`<option value="${id}" ${name === wanted ? 'selected' : ''}>${name}</option>`,
            )}
          </select>
        </label>
        <div class="asks">
          <p>Halvo Varno asks to:</p>
          <ul>
            <li>See who is on the clock, on a break, on leave or off</li>
          </ul>
        </div>
        <button class="go" name="decision" value="allow">Allow</button>
        <button class="other" name="decision" value="refuse">Cancel</button>
      </form>`,
  );
}

/**
 * Frames the pages of a single organization with links to its other pages. The consent and start
 * pages go without it, because no organization is chosen there yet.
 */
const inside = ({ id, name }: Organization, title: string, content: Content) =>
  card(
    SITE,
    title,
    html`<p>
        ${name}: <a href="/halvo-time/${id}/clock">Clock</a> · <a href="/halvo-time/${id}/time-off">Time off</a> ·
        <a href="/halvo-time/${id}/connections">Connections</a>
      </p>
      ${content}`,
  );

/**
 * All people share one form, which works because a browser sends only the button that was pressed.
 * The status a person already has gets no button, so pressing one always asks for a change.
 */
export const clockPage = (organization: Organization) =>
  inside(
    organization,
    'Clock',
    html`<form method="post">
      ${peopleOf(organization.id).map(
        ({ email, name, status }) => html`<p>
            <b>${name}</b>: ${timeStatusLabels[status]}<br />
            ${timeStatuses
              .filter((other) => other !== status)
              .map(
                (other) =>
                  html`<button class="small" name="${other}" value="${email}">${timeStatusLabels[other]}</button> `,
              )}
          </p>`,
      )}
    </form>`,
  );

/**
 * The two forms post to the same address and are told apart by "end", which just the second one
 * sends. Saving an empty code field clears the code. The events address is passed in, as it needs
 * the origin of the request.
 */
export function connectionsPage(organization: Organization, eventsAddress: string) {
  const { code } = hookOf(organization.id);
  return inside(
    organization,
    'Connections',
    html`<form method="post">
        <label>
          Events address, for Halvo Varno
          <input readonly value="${eventsAddress}" />
        </label>
        <label>
          Connection code from Halvo Varno
          <input name="code" autocomplete="off" value="${code ?? ''}" />
        </label>
        <button class="go">Save</button>
      </form>
      <form method="post">
        <button class="other" name="end" value="1">Stop showing Halvo Varno who is on the clock</button>
      </form>`,
  );
}

export function timeOffPage(organization: Organization) {
  const people = peopleOf(organization.id);
  const options = people.map(({ email, name }) => html`<option value="${email}">${name}</option>`);
  // A request keeps emails and no names. Somebody who has since left the organization is no longer
  // among its people, so the email is shown instead.
  const nameOf = (email: string) => people.find((person) => person.email === email)?.name ?? email;
  // Each request has a form of its own, so the hidden approver belongs to the button pressed
  // beside it. Only a waiting request has buttons, and its decision is sent in the name of the
  // first approver, whoever presses. The last form has no decision button, by which the route
  // knows it as a new request. It may name several approvers, which arrive as repeated fields.
  return inside(
    organization,
    'Time off',
    html`${timeOffOf(organization.id).map(
      ({ id, asked, state, note }) => html`<form method="post">
          <p>
            <b>${asked.title}</b>, ${nameOf(asked.requester.email)}, ${asked.dates.from} to ${asked.dates.to}:
            <b>${state}</b>${note ? ` (${note})` : ''}
          </p>
          ${
            state === 'waiting'
              ? html`<input type="hidden" name="by" value="${asked.approvers[0]?.email ?? ''}" />
                  <button class="small" name="approved" value="${id}">Approve</button>
                  <button class="small" name="declined" value="${id}">Decline</button>
                  <button class="small" name="cancelled" value="${id}">Cancel</button>`
              : ''
          }
        </form>`,
    )}
      <form method="post">
        <label>Who asks <select name="requester">${options}</select></label>
        <label>Who approves <select name="approver" multiple size="3" required>${options}</select></label>
        <label>Title <input name="title" required maxlength="120" value="Time off" /></label>
        <label>First day <input name="from" type="date" required /></label>
        <label>Last day <input name="to" type="date" required /></label>
        <label>Reason <input name="reason" /></label>
        <button class="go">Ask</button>
      </form>`,
  );
}
