/** The maker's other apps, as this server reaches them. On a server for this computer alone, stand-ins take their place. */
import { postOutside } from '#server/core/outside.ts';
import { onLoopback, settings } from '#server/core/settings.ts';
import { standInSecret, takeAnswerInPlace } from '#server/outside/halvo-apps/reports.ts';
import type { ReportProduct } from '#shared/vocabulary/products.ts';

const isStandIn = (product: ReportProduct): boolean => settings.products[product].url === '' && onLoopback();

/** Empty where the app is not connected: nobody can sign with that. */
export const secretOf = (product: ReportProduct): string =>
  isStandIn(product) ? standInSecret : settings.products[product].secret;

/** Answers the status. */
export async function postToProduct(
  product: ReportProduct,
  headers: Readonly<Record<string, string>>,
  body: string,
): Promise<number> {
  if (!isStandIn(product)) return postOutside(settings.products[product].url, headers, body);
  return takeAnswerInPlace(new Request('http://localhost', { method: 'POST', headers, body }));
}
