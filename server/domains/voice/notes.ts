/** Voice notes in writing. Each is written down once, for all who may hear it. */
import { now } from '#server/core/clock.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import { pathOf, type StoredFile } from '#server/core/files.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { readableFile } from '#server/domains/files/public/access.ts';
import { fileInfo, noteSpokenLanguage } from '#server/domains/files/public/records.ts';
import { translateText, translatorIsAvailable } from '#server/domains/translation/public/translator.ts';
import { isLanguage, type Language } from '#shared/languages.ts';
import type { NoteTranscript } from '#shared/records/voice.ts';
import { transcriptRule } from '#shared/rules/files.ts';
import type { FileKind } from '#shared/vocabulary/files.ts';
import { withinAllowance } from './allowance.ts';
import { writeDown } from './speech-engine.ts';
import { needVoice } from './switch.ts';
import { wordsFor } from './words.ts';

/**
 * Translations hang on the written text and not on the file, so there is none without a kept text.
 * Deleting a file removes its text, and with that the translations.
 */
export const noteTables = {
  'voice notes in writing': `
  create table voiceNoteTexts (
    fileId text primary key references files on delete cascade,
    text text not null,
    writtenAt text not null
  ) strict, without rowid;`,
  'voice notes in other languages': `
  create table voiceNoteTranslations (
    fileId text not null references voiceNoteTexts on delete cascade,
    language text not null,
    text text,                                -- null where there was nothing to translate
    primary key (fileId, language)
  ) strict, without rowid;`,
};

/** Twice the longest voice note. Other sounds that people send may last for hours. */
const MOST_SECONDS = 600;

/**
 * A kind that is missing here is refused by `textOf`. The media types must be ones that the speech
 * engine's `FORMATS` knows.
 */
const TYPES: Partial<Record<FileKind, string>> = { m4a: 'audio/mp4', ogg: 'audio/ogg', mp3: 'audio/mpeg' };

/**
 * Notes being written down at this moment, by file id. Whoever asks meanwhile waits for the same
 * promise, so the engine hears a note once.
 */
const underway = new Map<string, Promise<string>>();

export const noteRoutes = [
  route(
    'POST',
    '/files/:file/transcript',
    { can: 'chat.use', sees: { file: readableFile }, body: transcriptRule },
    async ({ member, file, body: { translateTo } }): Promise<NoteTranscript> => {
      needVoice(member);
      const inLanguage = async (text: string): Promise<NoteTranscript> => {
        const translated = translateTo && (await translationOf(file.id, text, translateTo));
        return { text, ...(translated && { translated: { text: translated } }) };
      };
      // A text that is kept costs nobody any allowance.
      const written = get<{ text: string }>(sql`select text from voiceNoteTexts where fileId = ${file.id}`);
      if (written) return inLanguage(written.text);
      // Whoever sent it speaks in it, so the words that count are theirs.
      const speaker = get<{ uploadedById: string | null }>(
        sql`select uploadedById from fileRecords where id = ${file.id}`,
      );
      const membershipId = speaker?.uploadedById ?? '';
      // The time counts against whoever asks first, though the words are the sender's. Between
      // looking into the map and setting it nothing is awaited, so two requests cannot both start.
      // The entry goes whether the work succeeds or fails, and after a failure the next request
      // begins anew.
      const writing =
        underway.get(file.id) ??
        withinAllowance(member.userId, (take) =>
          textOf(file, wordsFor({ organizationId: member.organizationId, membershipId }), take),
        ).finally(() => underway.delete(file.id));
      underway.set(file.id, writing);
      return inLanguage(await writing);
    },
  ),
];

/** Made once for all who hear it. Without a translator, or when it fails, there are the words as they were spoken. */
async function translationOf(fileId: string, text: string, language: Language): Promise<string | null> {
  // Not kept, so the note is translated once there is a translator.
  if (!translatorIsAvailable()) return null;
  const kept = get<{ text: string | null }>(
    sql`select text from voiceNoteTranslations where fileId = ${fileId} and language = ${language}`,
  );
  // The row is tested and not its text: a kept null means that there was nothing to translate, and
  // spares asking again.
  if (kept) return kept.text;
  try {
    const translated = await translateText(text, language);
    write(() => {
      // Selecting from the kept texts inserts nothing where there is no such text, as with sample
      // words or a file deleted meanwhile. A plain insert would break the foreign key.
      run(
        sql`insert or ignore into voiceNoteTranslations
            select fileId, ${language}, ${translated?.text} from voiceNoteTexts where fileId = ${fileId}`,
      );
      if (isLanguage(translated?.from)) noteSpokenLanguage(fileId, translated.from);
    });
    return translated?.text ?? null;
  } catch (error) {
    console.warn(`A voice note shows as it was spoken. ${error}`);
    // No row is left behind, so the next reader's request tries again.
    return null;
  }
}

async function textOf(
  file: StoredFile,
  words: ReturnType<typeof wordsFor>,
  onLength: (seconds: number) => void,
): Promise<string> {
  const { kind, arriving, play } = fileInfo(file.id);
  const type = TYPES[kind];
  // A file that is still arriving is refused like one of the wrong kind, since half a recording
  // must not be kept as the whole.
  if (!type || arriving)
    throw new Refusal(409, 'no_voice', 'There is nothing to write out in this file yet.');
  // Milliseconds become seconds: 4,500 are 4.5. Without a known duration it is 0.
  const saidSeconds = (play?.durationMs ?? 0) / 1000;
  const { text, engine } = await writeDown(pathOf(file.id), {
    type,
    saidSeconds,
    most: MOST_SECONDS,
    words,
    onLength,
  });
  // Sample words give way to the real ones once there is an engine, and silence to words that a second try may hear.
  if (!engine.demo && text !== '') {
    // Taking the id from `files` means that a note deleted while the engine worked gets no row,
    // rather than an error.
    write(() =>
      run(
        sql`insert or ignore into voiceNoteTexts (fileId, text, writtenAt)
            select id, ${text}, ${now()} from files where id = ${file.id}`,
      ),
    );
  }
  // Given back even when it was not kept, so the reader sees sample words or an empty text this
  // once.
  return text;
}
