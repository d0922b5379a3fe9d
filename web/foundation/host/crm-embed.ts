/** Halvo Varno inside a page of the CRM. */
import { isFramed } from '../host.ts';

/** Whether the address asks for it. */
export const isCrmEmbedUrl = (query: string): boolean => new URLSearchParams(query).get('embed') === 'crm';

export const embedRequested = isCrmEmbedUrl(location.search) && isFramed();

/** Set once the server has confirmed the CRM's origin, for as long as the page lives. */
export const crmEmbed: { active: boolean; crmOrigin: string | null } = { active: false, crmOrigin: null };

export function startCrmEmbed(origin: string): void {
  crmEmbed.active = true;
  crmEmbed.crmOrigin = origin;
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
