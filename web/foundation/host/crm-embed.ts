/** Halvo Varno inside a page of the CRM. */
import { frameStorage } from '../device/frame-storage.ts';
import { isFramed } from '../host.ts';

/** Whether the address asks for it. */
export const isCrmEmbedUrl = (query: string): boolean => new URLSearchParams(query).get('embed') === 'crm';

const KEPT_AS = 'varno.embed';

/** What the address asked for when the app was opened in this frame: on the way through the app it says other things. */
function askedFor(): string {
  if (!isFramed()) return '';
  if (isCrmEmbedUrl(location.search)) frameStorage.set(KEPT_AS, location.search);
  return frameStorage.get(KEPT_AS) ?? '';
}

/** The browser remembers it for frames in the CRM's pages, so that one that loads anew stays in the CRM. */
export const embedQuery = askedFor();
export const embedRequested = isCrmEmbedUrl(embedQuery);

/** Set once the server has confirmed the CRM's origin, for as long as the page lives. */
export const crmEmbed: { active: boolean; crmOrigin: string | null } = { active: false, crmOrigin: null };

/** What the CRM's page said before anybody was there to hear it: it begins as soon as it knows that the app is there. */
const unheard: unknown[] = [];
const MOST_UNHEARD = 20;
let listener: ((message: unknown) => void) | null = null;

export function startCrmEmbed(origin: string): void {
  crmEmbed.active = true;
  crmEmbed.crmOrigin = origin;
  addEventListener('message', (event) => {
    if (event.source !== window.parent || event.origin !== origin) return;
    if (listener) listener(event.data);
    else if (unheard.length < MOST_UNHEARD) unheard.push(event.data);
  });
}

/** Hears what the CRM's own page says, from its beginning. Nothing of it has been checked. Returns what ends it. */
export function onCrmHostMessage(hear: (message: unknown) => void): () => void {
  listener = hear;
  for (const message of unheard.splice(0)) hear(message);
  return () => {
    if (listener === hear) listener = null;
  };
}

/** The origin that the address names, when it is one that may hold the app. */
export function allowedEmbedOrigin(query: string, ancestors: readonly string[]): string | null {
  const origin = new URLSearchParams(query).get('origin');
  return origin !== null && ancestors.includes(origin) ? origin : null;
}

/** What this app can do for the CRM page. */
export const crmHostFeatures = ['new-email', 'contact'] as const;

type CrmMessage = { v: 1; type: string };

/** Only the CRM's own page ever receives it. */
export function postToCrmHost<Message extends CrmMessage>(message: Message): void {
  if (crmEmbed.crmOrigin) window.parent.postMessage(message, crmEmbed.crmOrigin);
}

/** Opens a page of the CRM: in the page that holds the app when it is there, else in a tab of its own. */
export function openCrmLink(address: string, crmUrl: string | null | undefined): void {
  const url = URL.parse(address);
  if (crmEmbed.active && url && url.origin === URL.parse(crmUrl ?? '')?.origin) {
    postToCrmHost({ v: 1, type: 'varno:open-crm', path: url.pathname + url.search + url.hash });
  } else window.open(address, '_blank', 'noopener');
}

/** Where the app starts anew; it stays embedded. */
export function appHomeUrl(): string {
  const { crmOrigin } = crmEmbed;
  return crmOrigin ? `/app?${new URLSearchParams({ embed: 'crm', origin: crmOrigin })}` : '/app';
}

/** Other websites refuse to show in a frame, so they get a tab of their own from there. */
export function openUrl(address: string): void {
  if (isFramed()) window.open(address, '_blank', 'noopener');
  else location.assign(address);
}

/** The same, and ends when somebody comes back to this page as it was; at once where the other one opens beside it. */
export async function leaveFor(address: string): Promise<void> {
  openUrl(address);
  if (isFramed()) return;
  const { promise, resolve } = Promise.withResolvers<Event>();
  addEventListener('pageshow', resolve, { once: true });
  await promise;
}

/** For links that open as `openUrl` does. */
export const linkTargetProps = (): { target?: '_blank'; rel?: 'noopener' } =>
  isFramed() ? { target: '_blank', rel: 'noopener' } : {};
