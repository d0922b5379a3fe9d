/**
 * Talking instead of typing.
 *
 * speech-engine.ts   writes down what a recording says
 * allowance.ts       how much of that each person gets
 * words.ts           names and trade words, and how they sound
 * notes.ts           voice notes in writing
 * polishing.ts       tidies what was said, with Halvo Qimo
 */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, insert, run, sql, update, write } from '#server/core/database.ts';
import { CAFE_LINDEN, demoTeam, MARLOW_FINCH, workday } from '#server/core/demo.ts';
import type { Domain } from '#server/core/domain.ts';
import { withTemporaryFile } from '#server/core/files.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { uploadOf } from '#server/core/requests/bodies.ts';
import { route } from '#server/core/routes.ts';
import { hasQimo } from '#server/domains/qimo/public/access.ts';
import type { Transcript, VoiceStatus } from '#shared/records/voice.ts';
import { recordingHeaders, voiceSettingRule } from '#shared/rules/dictation.ts';
import { TRANSCRIBE_LIMITS } from '#shared/vocabulary/dictation.ts';
import { QIMO_VOICE_LIMITS } from '#shared/vocabulary/qimo-asks.ts';
import { allowanceTables, withinAllowance } from './allowance.ts';
import { noteRoutes, noteTables } from './notes.ts';
import { polishRoutes, polishTables } from './polishing.ts';
import { speechIsAvailable, writeDown } from './speech-engine.ts';
import { needVoice } from './switch.ts';
import { wordRoutes } from './word-routes.ts';
import { wordsFor, wordTables } from './words.ts';

/**
 * Tables and routes of the neighbouring files take part only because they are spread in here. A
 * new list of either kind has to be added in the same way.
 */
export const domain: Domain = {
  name: 'voice',
  after: ['people', 'file-records', 'qimo'],
  tables: {
    'the switch of Voice': `
    create table voiceSwitches (
      organizationId text primary key references organizations on delete cascade,
      enabled integer not null,
      enabledAt text,
      enabledById text references memberships
    ) strict, without rowid;`,
    ...allowanceTables,
    ...wordTables,
    ...noteTables,
    ...polishTables,
  },
  demo: () => {
    for (const [company, owner, sound] of [
      [MARLOW_FINCH, 'Nora', 'Marlowe and Finch'],
      [CAFE_LINDEN, 'Rosa', 'cafe Lyndon'],
    ] as const) {
      const { organizationId, idOf } = demoTeam(company);
      const at = workday(40, '09:12');
      // Written directly, without asking for an engine. A demo company may therefore have Voice
      // switched on while its status says that it is not available.
      insert('voiceSwitches', { organizationId, enabled: true, enabledAt: at, enabledById: idOf(owner) });
      // No `membershipId` is given, so the word belongs to the whole organization and is among the
      // exported ones.
      insert('voiceWords', { id: crypto.randomUUID(), organizationId, text: company, soundsLike: sound });
    }
  },
  exports: {
    'Voice words': ({ organizationId }) =>
      sql`select text, soundsLike from voiceWords
          where organizationId = ${organizationId} and membershipId is null order by text`,
  },
  notExported: ['voiceSwitches', 'voiceUses', 'voiceNoteTexts', 'voiceNoteTranslations', 'polishSettings'],
  routes: [
    route('GET', '/voice', {}, ({ member }) => statusFor(member)),
    route(
      'PATCH',
      '/voice',
      { can: 'varno.manage', body: voiceSettingRule },
      async ({ member, body: { enabled } }) => {
        // Only switching on asks for an engine. Switching off must still work when the engine is
        // gone.
        if (enabled && !(await speechIsAvailable())) {
          throw new Refusal(409, 'not_available', 'Voice is not available on this Halvo Varno yet.');
        }
        write(() => switchVoice(member, enabled));
        return statusFor(member);
      },
    ),
    route(
      'POST',
      '/voice/transcribe',
      { can: 'chat.use', headers: recordingHeaders },
      ({ member, headers, request }) => {
        // Comes first, so that a refusal here neither counts against the allowance nor reads the
        // recording.
        needVoice(member);
        return transcribe(member, request, headers, TRANSCRIBE_LIMITS.seconds);
      },
    ),
    route(
      'POST',
      '/ketto-ai/voice',
      { can: 'chat.use', headers: recordingHeaders },
      ({ member, headers, request }) => {
        // This road hangs on the switch of Qimo and not on that of Voice, so people can talk to
        // Qimo where Voice is off. The allowance is the same for both roads; the longest recording
        // is set for each.
        if (!hasQimo(member)) throw new Refusal(409, 'switched_off', 'Halvo Qimo is switched off here.');
        return transcribe(member, request, headers, QIMO_VOICE_LIMITS.seconds);
      },
    ),
    ...wordRoutes,
    ...noteRoutes,
    ...polishRoutes,
  ],
};

/** Nothing of the recording stays, whatever becomes of it. */
async function transcribe(
  member: Member,
  request: Request,
  headers: { 'content-type': string; 'x-audio-seconds': number },
  most: number,
): Promise<{ transcript: Transcript }> {
  // The allowance goes around everything else: whoever asks too often is refused before the upload
  // is stored. `take` is handed on as `onLength`, which `writeDown` calls once it has the length
  // and before it asks the engine, so a full day costs the engine no work. The length in the
  // header counts only for sample words; otherwise the converted sound is measured.
  const transcript = await withinAllowance(member.userId, (take) =>
    withTemporaryFile(uploadOf(request, QIMO_VOICE_LIMITS.bytes), (path) =>
      writeDown(path, {
        type: headers['content-type'],
        saidSeconds: headers['x-audio-seconds'],
        most,
        words: wordsFor(member),
        onLength: take,
      }),
    ),
  );
  return { transcript };
}

async function statusFor({ organizationId }: Member): Promise<VoiceStatus> {
  const available = await speechIsAvailable();
  // Left joins, since a switch that was never on has no `enabledById`, and its row must be found
  // all the same.
  const row = get<Omit<VoiceStatus, 'available' | 'enabled'> & { enabled: number }>(
    sql`select enabled, enabledAt, displayName as enabledBy from voiceSwitches
          left join memberships on memberships.id = enabledById left join users on users.id = userId
        where voiceSwitches.organizationId = ${organizationId}`,
  );
  // An organization that never touched the switch has no row, which means off.
  if (!row) return { available, enabled: false, enabledAt: null, enabledBy: null };
  return { ...row, available, enabled: row.enabled === 1 };
}

function switchVoice({ organizationId, membershipId }: Member, enabled: boolean): void {
  // Makes sure that there is a row to update. It starts as off, so a first switching on counts as
  // a change below.
  run(sql`insert or ignore into voiceSwitches (organizationId, enabled) values (${organizationId}, false)`);
  // When switching off this is `false`, and spreading it adds nothing: the row keeps who switched
  // Voice on last, and when.
  const begins = enabled && { enabledAt: now(), enabledById: membershipId };
  // The condition leaves a row alone that already says the same. If one person switches on at nine
  // and another again at ten, the first name and nine o'clock remain.
  update(
    'voiceSwitches',
    { enabled, ...begins },
    sql`organizationId = ${organizationId} and enabled <> ${enabled}`,
  );
  // Goes out even when the row did not change.
  emit({ organizationId }, { type: 'settings' });
}
