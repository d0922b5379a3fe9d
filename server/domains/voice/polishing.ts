/** Tidies what people said or wrote. Halvo Qimo does it, and adds nothing. */
import type { Member } from '#server/core/accounts.ts';
import { get, run, sql, update, write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { hasQimo, needQimo } from '#server/domains/qimo/public/access.ts';
import { askEngine } from '#server/domains/qimo/public/engine.ts';
import { engineTask } from '#server/domains/qimo/public/engine-task.ts';
import type { PolishSettings } from '#shared/records/voice.ts';
import {
  polishEngineInputRule,
  polishEngineReplyRule,
  polishRule,
  polishSettingsRule,
} from '#shared/rules/dictation.ts';
import type { PolishTone } from '#shared/vocabulary/dictation.ts';

/**
 * The defaults matter: saving first inserts a row with nothing but the member. `settingsOf`
 * answers the same values where there is no row.
 */
export const polishTables = {
  'how people like their words polished': `
  create table polishSettings (
    membershipId text primary key references memberships on delete cascade,
    autoPolish integer not null default 0,
    tone text not null default 'as_said'
  ) strict, without rowid;`,
};

const polishing = engineTask({
  name: 'polish',
  instructions: `You tidy a text that somebody dictated or typed, in its own language.
Correct grammar, spelling and punctuation, take out filler words and false starts, and lay it out as what "as" says: a chat
message, or the body of an e-mail with paragraphs. Keep every fact, name, number and link. Add nothing: no greeting, no
signature, no promise that is not there. Keep the marks *bold*, _italic_, ~struck~, lists and quotes.
"tone": as_said changes no word without need; friendly, professional and firm set the tone. "kind" tells what the message is
for (collection: a payment is owed); none is any message.
Answer with {"text": "the tidied text"}.`,
  input: polishEngineInputRule,
  reply: polishEngineReplyRule,
  // A text of nothing but "uhm" would end up empty, so it is then given back as it came.
  sample: ({ text }) => ({ text: polishPlainly(text) || text }),
});

/** What plain rules can do in every language: no "uh", capitals, full stops. */
export function polishPlainly(text: string): string {
  // "uh, we come at ten" loses "uh," and the space, gets a full stop because it has more than two
  // words and ends in a letter, and then its capital: "We come at ten." A short "ok thx" becomes
  // "Ok thx" without one. "huh" stays, since a filler must not touch other letters, and so do the
  // German words "um" and "er", which the pattern does not match. Line breaks survive because
  // spaces are matched without them.
  return text
    .replace(/,?[^\S\n]*(?<![\p{L}\p{N}])(?:uh+|uhm+|umm+|erm+)(?![\p{L}\p{N}]),?/giu, '')
    .split('\n')
    .map((line) => line.trim().replace(/[^\S\n]{2,}/g, ' '))
    .map((line) => (/[\p{L}\p{N}]$/u.test(line) && line.split(' ').length > 2 ? `${line}.` : line))
    .join('\n')
    .replace(/(^|[.!?] |\n)(\p{Ll})/gu, (_, before: string, letter: string) => before + letter.toUpperCase())
    .trim();
}

export const polishRoutes = [
  route('GET', '/voice/polish', { can: 'chat.use' }, ({ member }) => settingsOf(member)),
  route('PUT', '/voice/polish', { can: 'chat.use', body: polishSettingsRule }, ({ member, body }) =>
    write(() => {
      const { membershipId } = member;
      // The update below changes only rows that exist, so the first saving has to make one.
      run(sql`insert or ignore into polishSettings (membershipId) values (${membershipId})`);
      update('polishSettings', body, sql`membershipId = ${membershipId}`);
      // Read back after the update, so the page gets what is really stored.
      return settingsOf(member);
    }),
  ),
  route('POST', '/voice/polish', { can: 'chat.use', body: polishRule }, async ({ member, body }) => {
    // Only polishing itself needs Qimo. The settings can be read and saved while it is off, and
    // tell so in `available`.
    needQimo(member);
    // The result goes back to the page and is not stored here.
    const { text } = await askEngine(polishing, { version: 1, ...body }, member.organizationId);
    return { text };
  }),
];

function settingsOf(member: Member): PolishSettings {
  const row = get<{ autoPolish: number; tone: PolishTone }>(
    sql`select autoPolish, tone from polishSettings where membershipId = ${member.membershipId}`,
  );
  // The database holds `autoPolish` as 0 or 1, and a missing row counts as off.
  return { available: hasQimo(member), autoPolish: row?.autoPolish === 1, tone: row?.tone ?? 'as_said' };
}
