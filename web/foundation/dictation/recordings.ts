/** What browsers record of a dictation, and what is told when that fails. */
import { minutesText } from '../countdown.tsx';
import { errorText } from '../ui/errors.ts';
import { translate } from '../words.ts';
import { canRecord } from './record-sound.ts';

/** The best first. */
export const RECORDING_TYPES = [
  'audio/webm;codecs=opus',
  'audio/webm',
  'audio/mp4',
  'audio/ogg;codecs=opus',
  'audio/ogg',
] as const;

/** What the server takes. */
export const TRANSCRIBABLE_TYPES: readonly string[] = [
  'audio/webm',
  'audio/mp4',
  'audio/ogg',
  'audio/m4a',
  'audio/x-m4a',
  'audio/aac',
  'audio/mpeg',
  'audio/wav',
];

/** None where the browser has to choose itself. */
export const pickRecordingType = (): string | undefined =>
  canRecord() ? RECORDING_TYPES.find((type) => MediaRecorder.isTypeSupported(type)) : undefined;

/** 7.9 is "0:07". */
export const clockText = (seconds: number): string => minutesText(Math.floor(seconds));

/** Why nobody can dictate just now. */
export function microphoneErrorText(error: unknown): string {
  switch ((error as Error).name) {
    case 'NotAllowedError':
    case 'SecurityError':
      return translate(
        'The microphone is blocked. Allow it in your browser or phone settings, then try again.',
      );
    case 'NotFoundError':
    case 'OverconstrainedError':
      return translate('No microphone was found on this device.');
    case 'NotReadableError':
      return translate('Another app is using the microphone. Close it and try again.');
    default:
      return errorText(error);
  }
}
