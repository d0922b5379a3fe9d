import type { Language } from '../languages.ts';
import type { WordTable } from '../words.ts';
import ar from './ar.json' with { type: 'json' };
import bn from './bn.json' with { type: 'json' };
import de from './de.json' with { type: 'json' };
import es from './es.json' with { type: 'json' };
import fa from './fa.json' with { type: 'json' };
import fr from './fr.json' with { type: 'json' };
import hi from './hi.json' with { type: 'json' };
import it from './it.json' with { type: 'json' };
import ja from './ja.json' with { type: 'json' };
import ko from './ko.json' with { type: 'json' };
import ml from './ml.json' with { type: 'json' };
import pa from './pa.json' with { type: 'json' };
import pl from './pl.json' with { type: 'json' };
import pt from './pt.json' with { type: 'json' };
import si from './si.json' with { type: 'json' };
import ta from './ta.json' with { type: 'json' };
import tl from './tl.json' with { type: 'json' };
import tr from './tr.json' with { type: 'json' };
import ur from './ur.json' with { type: 'json' };
import vi from './vi.json' with { type: 'json' };
import zh from './zh.json' with { type: 'json' };

/**
 * What the server and the desktop app say outside the pages: titles of notices, e-mails, menus. A text has one form
 * for every number, so most languages put the number behind a label. Joiners that nobody sees (U+200C, U+200D) are
 * written as escapes in the files, or an editor could lose them unnoticed.
 */
export const SERVER_TABLES: Readonly<Record<Exclude<Language, 'en'>, WordTable>> = {
  es, fr, pt, de, it, pl, tr, hi, pa, ur, ta, si, bn, tl, vi, zh, ja, ko, ar, fa, ml,
}; // biome-ignore format: in the order of the languages
