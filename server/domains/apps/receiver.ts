import { get, sql } from '#server/core/database.ts';
import { unseal } from '#server/core/secrets.ts';
import { signedHeaders } from '#server/core/signed.ts';

/** What is needed to send an app something. `sign` gives the headers by which it knows that we did. */
export function receiverFor(appId: string) {
  const app = get<{ name: string; eventsUrl: string | null; sealedSecret: string }>(
    sql`select name, eventsUrl, sealedSecret from apps where id = ${appId}`,
  );
  if (!app) return undefined;
  const { sealedSecret, ...receiver } = app;
  const sign = (id: string, body: string) => {
    const secret = unseal(sealedSecret);
    if (!secret) throw new Error(`This server has no key that opens the signing secret of ${app.name}.`);
    return signedHeaders(secret, id, body);
  };
  return { ...receiver, sign };
}
