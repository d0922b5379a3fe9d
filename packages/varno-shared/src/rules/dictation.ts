/** Dictation, the words it should know, and polishing what was written. */
import { z } from 'zod';
import { CUSTOM_WORD_LIMITS, POLISH_KINDS, POLISH_MAX_CHARS, POLISH_TONES } from '../vocabulary/dictation.ts';
import { WORD_PACKS } from '../vocabulary/word-packs.ts';
import { inEnglish } from '../words.ts';
import { answeredBy } from './engine.ts';
import { text, trimmedText } from './form.ts';

export const voiceSettingRule = z.object({ enabled: z.boolean() });

/** The body is the recording. How long it really is, the server finds out itself. */
export const recordingHeaders = z.looseObject({
  'content-type': text(1, 100),
  'x-audio-seconds': z.coerce.number().min(0).max(3600),
});

/**
 * Fields that are not listed are kept. `seconds` must already be a number here, while the
 * recording's header is converted from text.
 */
export const transcriptAnswerRule = z.looseObject({
  transcript: z.looseObject({
    text: text(0, 20_000),
    seconds: z.number().min(0).max(3600),
    engine: z.looseObject({ model: text(0, 120), demo: z.boolean() }),
  }),
});

/**
 * Builds the check of one word, with the caller's message for an empty one. Trimming comes first,
 * so spaces alone count as empty and a line break at either end is dropped, while one inside is
 * refused. The 60 in the message is fixed text and has to change together with
 * `CUSTOM_WORD_LIMITS.chars`.
 */
const customWord = (whenEmpty: string) =>
  z
    .string()
    .trim()
    .refine((word) => word !== '', whenEmpty)
    .refine((word) => word.length <= CUSTOM_WORD_LIMITS.chars, inEnglish('Keep it to 60 characters.'))
    .refine(
      // oxlint-disable-next-line no-control-regex
      (word) => !/[\u0000-\u001f\u007f]/.test(word),
      inEnglish('Use letters, numbers and ordinary punctuation.'),
    );
const wordText = customWord(inEnglish('Type the word.'));
/**
 * Null or absent passes, but an empty string is refused with its own message.
 */
const soundsLike = customWord(inEnglish('Type the way it sounds.')).nullish();

export const newVoiceWordRule = z.object({
  text: wordText,
  soundsLike,
  /** The team's list or the person's own. */
  scope: z.enum(['team', 'mine']),
  /** Also on the same list in the person's other organizations. */
  everywhere: z.boolean().optional(),
});
export type NewVoiceWord = z.output<typeof newVoiceWordRule>;

/**
 * Both fields may be absent, so an empty change passes too.
 */
export const voiceWordChangeRule = z.object({ text: wordText.optional(), soundsLike });

export const starterPackRule = z.object({ pack: z.enum(WORD_PACKS.map(({ key }) => key)) });

/**
 * Spread into the request and the engine's input, so that both accept the same values.
 */
const wanted = { as: z.enum(['message', 'email']), tone: z.enum(POLISH_TONES) };

export const polishRule = z.object({
  text: z
    .string()
    .trim()
    .refine((written) => written !== '', inEnglish('There is nothing to polish yet.'))
    .refine(
      (written) => written.length <= POLISH_MAX_CHARS,
      inEnglish('Polish up to 8000 characters at a time.'),
    ),
  ...wanted,
  kind: z.enum(POLISH_KINDS).default('none'),
});

export const polishSettingsRule = z.object({
  autoPolish: z.boolean().optional(),
  tone: z.enum(POLISH_TONES).optional(),
});

/**
 * What `polishRule` returns fits once `version` is added: its text is trimmed and its `kind`
 * filled in, which has no default here.
 */
export const polishEngineInputRule = z.object({
  version: z.literal(1),
  text: trimmedText(1, POLISH_MAX_CHARS),
  ...wanted,
  kind: z.enum(POLISH_KINDS),
});

/**
 * The reply may be half as long again as the longest request: 12,000 units against 8000.
 */
export const polishEngineReplyRule = z.looseObject({
  version: z.literal(1),
  text: text(1, 12_000),
  ...answeredBy,
});
