/** The websites that may show an organization's chat. */
import { Refusal } from '#server/core/refusal.ts';
import { holdersOfApp } from '#server/core/requests/holders.ts';
import { onLoopback, settings } from '#server/core/settings.ts';

/** What people typed, as origins: browsers tell nothing else of the page that asks. */
export function websiteOrigins(typed: readonly string[]): string[] {
  const origins = typed.map((line) => {
    const url = URL.parse(/^[a-z][a-z\d+.-]*:\/\//i.test(line) ? line : `https://${line}`);
    // Some marks may stand in a host's name that mean something in the policy of the chat's page.
    const isOne = url && /^https?:$/.test(url.protocol) && !url.username && /^[\w.:[\]-]+$/.test(url.host);
    if (isOne) return url.origin;
    throw new Refusal(
      422,
      'invalid',
      `“${line}” is not the address of a website. Write it like https://www.example.com.`,
      ['origins'],
    );
  });
  return [...new Set(origins)];
}

/** Browsers tell the origin of a page that belongs to another website. Our own pages tell none, or ours. */
export function isShownOn({ origins }: { origins: readonly string[] }, request: Request): boolean {
  const origin = request.headers.get('origin');
  const ours = [request.url, settings.url].map((address) => URL.parse(address)?.origin);
  return origin === null || ours.includes(origin) || origins.includes(origin);
}

/** Who holds the preview in a frame besides our own pages: those of the desktop app, and whoever holds the app itself. */
export const previewHolders = (): string[] => [
  'app://varno',
  // As they are called on the desktop runtime.
  'https://varno.app.localhost',
  ...holdersOfApp(),
  // On one's own computer the app is opened under either name.
  ...(onLoopback() ? [`http://localhost:${settings.port}`, `http://127.0.0.1:${settings.port}`] : []),
];
