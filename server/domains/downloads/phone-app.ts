/** What phones and their systems learn from this server about the phone app. */
import { notFound } from '#server/core/refusal.ts';
import { accountRoute, openRoute } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { applyRule } from '#shared/rules/form.ts';
import { type AppRelease, appReleaseQuery, appReleaseRule } from '#shared/rules/small-requests.ts';

/** The addresses that open the app in place of the browser: where sign-ins and consents end. */
const OPEN_THE_APP = ['/app/auth', '/app/mail-connect'];

export const phoneAppRoutes = [
  accountRoute('GET', '/app/release', { query: appReleaseQuery }, ({ query }) => releaseOf(query.platform)),

  openRoute('GET', '/.well-known/apple-app-site-association', () => {
    const { app } = settings.phones.ios;
    if (!app) throw notFound();
    const components = OPEN_THE_APP.map((path) => ({ '/': path }));
    return { applinks: { details: [{ appIDs: [app], components }] }, webcredentials: { apps: [app] } };
  }),
  openRoute('GET', '/.well-known/assetlinks.json', () => {
    const [name, ...fingerprints] = settings.phones.android.app.split(/\s+/);
    if (!name) throw notFound();
    const target = {
      namespace: 'android_app',
      package_name: name,
      sha256_cert_fingerprints: fingerprints,
    };
    return [{ relation: ['delegate_permission/common.handle_all_urls'], target }];
  }),
];

/** Null while none is named, or not as it should be. */
function releaseOf(platform: 'ios' | 'android'): AppRelease | null {
  const { release } = settings.phones[platform];
  if (!release) return null;
  try {
    const named = applyRule(appReleaseRule, JSON.parse(release));
    if (named.ok) return named.value;
  } catch {}
  console.error(`The setting of the newest phone app (${platform}) cannot be read.`);
  return null;
}
