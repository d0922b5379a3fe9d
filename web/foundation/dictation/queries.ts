/** What dictation reads from the server and asks of it. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type {
  AddedVoiceWord,
  AddedWordPack,
  PolishSettings,
  Transcript,
  VoiceStatus,
  VoiceWord,
  VoiceWordScope,
  VoiceWords,
} from '#shared/records/voice.ts';
import type { PolishKind, PolishTone } from '#shared/vocabulary/dictation.ts';
import type { WordPack } from '#shared/vocabulary/word-packs.ts';
import { apiRequest, LONG_PATIENCE_MS, sendBytes } from '../api.ts';
import { useTeamCan } from '../me.tsx';

/**
 * This key is the beginning of the one for the voice words, so invalidating by it with TanStack
 * Query's default matching reaches those too.
 */
export const voiceStatusQuery = queryOptions({
  queryKey: ['varno', 'voice'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<VoiceStatus>('GET', '/voice'),
  staleTime: 60_000,
});

const useMayTalk = () => useTeamCan('chat.use');

/**
 * Without the right to chat nothing is requested, and the data stays undefined unless it is cached
 * already.
 */
const useVoiceStatus = () => useQuery({ ...voiceStatusQuery, enabled: useMayTalk() });

export const switchVoice = (enabled: boolean) => apiRequest<VoiceStatus>('PATCH', '/voice', { enabled });

/**
 * False while the status is loading or could not be read, so what depends on it stays off until
 * the server has said yes.
 */
export const useVoiceAvailable = (): boolean => useVoiceStatus().data?.available ?? false;

/**
 * Asks for more than `useVoiceAvailable`: voice must also be switched on, not merely available.
 */
export function useDictationOn(): boolean {
  const { data } = useVoiceStatus();
  return data !== undefined && data.available && data.enabled;
}

/** The services that write down a recording: dictation, and what people say to Halvo Qimo. */
export type SpeechPath = '/voice/transcribe' | '/ketto-ai/voice';

export async function transcribeRecording(
  path: SpeechPath,
  recording: Blob,
  seconds: number,
): Promise<Transcript> {
  // The body is the bare recording, so its type and length travel as headers. Header values are
  // text, hence `String`.
  const headers = { 'Content-Type': recording.type, 'X-Audio-Seconds': String(seconds) };
  const answer = await sendBytes<{ transcript: Transcript }>(
    'POST',
    path,
    recording,
    headers,
    LONG_PATIENCE_MS,
  );
  return answer.transcript;
}

/**
 * Kept fresh for half as long as the voice status: 30 seconds against 60.
 */
export const voiceWordsQuery = queryOptions({
  queryKey: ['varno', 'voice', 'words'],
  meta: { staleOn: { voice_words: true } },
  queryFn: () => apiRequest<VoiceWords>('GET', '/voice/words'),
  staleTime: 30_000,
});
export const useVoiceWords = () => useQuery(voiceWordsQuery);

type WordTexts = Pick<VoiceWord, 'text' | 'soundsLike'>;

/**
 * `everywhere` is either true or left out, never false. The answer also tells an outcome, which
 * callers take off before caching the list.
 */
export const addVoiceWord = (word: WordTexts & { scope: VoiceWordScope; everywhere?: true }) =>
  apiRequest<AddedVoiceWord>('POST', '/voice/words', word);
/**
 * Changing and removing both answer with the same type that `voiceWordsQuery` reads, so a caller
 * can show the answer without asking again.
 */
export const changeVoiceWord = (id: string, word: WordTexts) =>
  apiRequest<VoiceWords>('PATCH', `/voice/words/${id}`, word);
export const removeVoiceWord = (id: string) => apiRequest<VoiceWords>('DELETE', `/voice/words/${id}`);
export const addWordPack = (pack: WordPack) =>
  apiRequest<AddedWordPack>('POST', '/voice/words/starter', { pack });

export const polishSettingsQuery = queryOptions({
  queryKey: ['varno', 'polish'],
  // Also whether Halvo Qimo is switched on.
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<PolishSettings>('GET', '/voice/polish'),
  staleTime: 60_000,
});
/**
 * Undefined settings can mean still loading, failed or not allowed to chat. The polish button
 * shows nothing in each of these cases.
 */
export const usePolishSettings = () => useQuery({ ...polishSettingsQuery, enabled: useMayTalk() });

/**
 * Takes either setting alone or both, and the request holds just what was passed.
 */
export const changePolishSettings = (change: Partial<Pick<PolishSettings, 'autoPolish' | 'tone'>>) =>
  apiRequest<PolishSettings>('PUT', '/voice/polish', change);

/** What a text is: a chat message, or an e-mail. */
export type PolishAs = 'message' | 'email';
/**
 * `kind` may be left out; the request then says 'none', which is also what the dialog starts with.
 */
export type PolishChoice = { as: PolishAs; tone: PolishTone; kind?: PolishKind };

/**
 * Sends the text at whatever length it is given. `polishText` cuts it to the limit beforehand and
 * puts the rest back behind the answer, so longer texts should go through that.
 */
export const askToPolish = (text: string, { as, tone, kind = 'none' }: PolishChoice) =>
  apiRequest<{ text: string }>(
    'POST',
    '/voice/polish',
    { text, as, tone, kind },
    { patience: LONG_PATIENCE_MS },
  );
