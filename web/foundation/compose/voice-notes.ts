/** Recording one's voice as a file that every browser plays. */
import { canRecord, type Recording, recordSound } from '../dictation/record-sound.ts';
import { nativeHost } from '../host.ts';
import { translate } from '../words.ts';

export const voiceNoteFormats = [
  { type: 'audio/mp4;codecs=mp4a.40.2', extension: 'm4a' },
  { type: 'audio/mp4', extension: 'm4a' },
  { type: 'audio/ogg;codecs=opus', extension: 'ogg' },
] as const;

type Format = (typeof voiceNoteFormats)[number];

const MOST_SECONDS = 300;
const BITS_PER_SECOND = 64_000;

/** The first format that the browser records; none where it records nothing. */
export const pickVoiceNoteFormat = (): Format | undefined =>
  canRecord() ? voiceNoteFormats.find(({ type }) => MediaRecorder.isTypeSupported(type)) : undefined;

export const canRecordVoiceNotes = (): boolean => pickVoiceNoteFormat() !== undefined;

export type NoteRecording = Omit<Recording, 'sound'> & {
  /** Comes when the recording ends; null when it was cancelled or holds nothing. */
  file: Promise<File | null>;
};

/** Asks for the microphone and begins. At the longest time it finishes by itself. */
export async function startRecording(onSecond: (seconds: number) => void): Promise<NoteRecording> {
  const format = pickVoiceNoteFormat();
  if (!format) throw new Error('This browser records no voice notes.');
  const { finish, cancel, sound } = await recordSound({
    audio: { echoCancellation: true, noiseSuppression: true },
    recorder: { mimeType: format.type, audioBitsPerSecond: BITS_PER_SECOND },
    mostSeconds: MOST_SECONDS,
    onTime: (seconds) => onSecond(Math.floor(seconds)),
  });
  const file = async () => {
    const bytes = (await sound)?.bytes;
    const name = voiceNoteFileName(new Date(), format.extension);
    return bytes && bytes.size > 0 ? new File([bytes], name, { type: bytes.type }) : null;
  };
  return { finish, cancel, file: file() };
}

/** The same in every language: "Voice note 2026-03-07 09.05.m4a". */
export function voiceNoteFileName(at: Date, extension: string): string {
  const [year, ...others] = [
    at.getFullYear(),
    at.getMonth() + 1,
    at.getDate(),
    at.getHours(),
    at.getMinutes(),
  ];
  const [month, day, hour, minute] = others.map((part) => String(part).padStart(2, '0'));
  return `Voice note ${year}-${month}-${day} ${hour}.${minute}.${extension}`;
}

/** Why there is no recording. */
export function microphoneErrorText(error: unknown): string {
  switch ((error as Error).name) {
    case 'NotAllowedError':
    case 'SecurityError':
      return nativeHost
        ? translate(
            "Halvo Varno is not allowed to use the microphone. Turn it on in the phone's Settings, under Halvo Varno.",
          )
        : translate(
            "The browser did not allow the microphone. Allow it for this site in the browser's settings and try again.",
          );
    case 'NotFoundError':
    case 'OverconstrainedError':
      return translate('No microphone was found.');
    default:
      return translate('Recording could not start. Try again.');
  }
}
