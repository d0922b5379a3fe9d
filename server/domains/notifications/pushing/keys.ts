/** The key by which push services know this server. Browsers subscribe with its public half. */
import { generateVAPIDKeys } from 'web-push';
import { now } from '#server/core/clock.ts';
import { get, insert, run, sql, write } from '#server/core/database.ts';
import { seal, unseal } from '#server/core/secrets.ts';

type PushKeys = { publicKey: string; privateKey: string };

/** Made when they are first needed, and anew where the old ones were sealed with a key that is lost. */
export function pushKeys(): PushKeys {
  const row = get<{ publicKey: string; sealed: string }>(sql`select publicKey, sealed from webPushKey`);
  const privateKey = row && unseal(row.sealed);
  if (row && privateKey) return { publicKey: row.publicKey, privateKey };
  const made = generateVAPIDKeys();
  write(() => {
    run(sql`delete from webPushKey`);
    insert('webPushKey', { publicKey: made.publicKey, sealed: seal(made.privateKey), madeAt: now() });
  });
  return made;
}
