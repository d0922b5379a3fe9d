import type { Language } from '../languages.ts';
import type { WordTable } from '../words.ts';

/**
 * What the server and the desktop app say outside the pages: titles of notices, e-mails, menus. One file a language
 * beside this one; a language without a table says it in English.
 */
export const SERVER_TABLES: Partial<Record<Exclude<Language, 'en'>, WordTable>> = {};
