import { get, sql } from '#server/core/database.ts';
import { isLanguage, type Language } from '#shared/languages.ts';

/** The language that somebody chose, or else that of their device: for texts that the server writes. */
export function languageOf(membershipId: string | undefined): Language {
  const row = get<{ language: string | null }>(
    sql`select coalesce(language, deviceLanguage) as language from memberships join users on users.id = userId
        where memberships.id = ${membershipId}`,
  );
  return isLanguage(row?.language) ? row.language : 'en';
}
