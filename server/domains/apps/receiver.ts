import { get, sql } from '#server/core/database.ts';

/** What is needed to send an app something. */
export const receiverFor = (appId: string) =>
  get<{ name: string; sealedSecret: string; eventsUrl: string | null }>(
    sql`select name, sealedSecret, eventsUrl from apps where id = ${appId}`,
  );
