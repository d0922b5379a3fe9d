/** What a small button anywhere may ask the app to open. The feature that can do it answers while it is there. */
import { shownOrganization } from './api.ts';
import { type ContactKind, telNumber } from './contact/calling-apps.ts';
import { askNavigate } from './host.ts';
import { createStore, type Readable } from './store.ts';

/** Those who answer come a moment after what can be pressed, or not at all. */
const COMING_WITHIN_MS = 5000;

const awaited = createStore(false);
/** Somebody has pressed what nobody can open yet. */
export const isOpeningAwaited: Readable<boolean> = awaited;

/** A place for one answerer: whoever came last. `openOutside` does it without one. */
function createOpener<Request extends unknown[]>(openOutside: (...request: Request) => void = () => {}) {
  let open: ((...request: Request) => void) | null = null;
  let isComing = false;
  /** Pressed while the answerer was on the way. */
  let early: Request | null = null;
  const answerEarly = () => {
    isComing = false;
    if (!early) return;
    (open ?? openOutside)(...early);
    early = null;
    awaited.set(false);
  };
  return {
    /** The app has just begun: until the answerer is there, what is pressed waits. */
    expect: () => {
      isComing = true;
      setTimeout(answerEarly, COMING_WITHIN_MS);
    },
    /** Returns what takes the answerer away again; by then another one may have come, who stays. */
    set: (handler: (...request: Request) => void) => {
      open = handler;
      answerEarly();
      return () => {
        if (open === handler) open = null;
      };
    },
    /** Whether anybody answers. */
    ask: (...request: Request): boolean => {
      if (open) open(...request);
      else if (isComing) {
        early = request;
        awaited.set(true);
      }
      return open !== null || isComing;
    },
  };
}

const contactChooser = createOpener<[kind: ContactKind, tel: string, shownNumber: string]>((kind, tel) =>
  location.assign(kind === 'call' ? tel : `sms:${telNumber(tel)}`),
);
const emailComposer = createOpener<[address: string]>((address) => location.assign(`mailto:${address}`));
const news = createOpener<[path: string, organizationId: string]>();

/** For the frame. `isMember`: guests write no e-mails. */
export function expectAnswerers(isMember: boolean): void {
  contactChooser.expect();
  if (isMember) emailComposer.expect();
}

/** The sheet that asks how to call or text a number. */
export const setContactChooser = contactChooser.set;

/** False when nobody took the call: the `tel:` link that was pressed then opens by itself. */
export const callNumber = (tel: string, shownNumber: string): boolean =>
  contactChooser.ask('call', tel, shownNumber);

export function textNumber(tel: string, shownNumber: string): void {
  if (!contactChooser.ask('text', tel, shownNumber)) location.assign(`sms:${telNumber(tel)}`);
}

/** What writes a new e-mail inside the app. */
export const setEmailHandler = emailComposer.set;

/** False when nobody took the address: the `mailto:` link that was pressed then opens by itself. */
export const emailAction = emailComposer.ask;

const organizations = createOpener<[organizationId: string, then: () => void]>();

/** What takes the page to another organization and then does what somebody wanted there. */
export const setOrganizationOpener = organizations.set;

/** Does what belongs to an organization that may no longer be the one at work here, such as taking back its e-mail. */
export function doIn(organizationId: string | undefined, what: () => void): void {
  const isHere = organizationId === undefined || organizationId === shownOrganization();
  if (isHere || !organizations.ask(organizationId, what)) what();
}

/** Pressed before anybody could tell which organization is at work here. */
let earlyNews: [path: string, organizationId: string] | undefined;

/** What opens news that may be of another organization than the one at work here. */
export function setNewsOpener(open: (path: string, organizationId: string) => void): () => void {
  const forget = news.set(open);
  if (earlyNews) open(...earlyNews);
  earlyNews = undefined;
  return forget;
}

export function openNews(path: string, organizationId: string): void {
  if (news.ask(path, organizationId)) return;
  earlyNews = [path, organizationId];
  // The address outlives a sign-in.
  askNavigate(path);
}
