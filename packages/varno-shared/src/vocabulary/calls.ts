import { type FileKind, presentableKinds } from './files.ts';

/** A device's own key to its place in a call; with it the device needs no sign-in. */
export const CALL_DEVICE_KEY = /^[A-Za-z0-9_-]{43}$/;

/** With the caller. */
export const MOST_IN_CALL = 50;

export const CALL_PLATFORMS = ['ios', 'android', 'desktop', 'web'] as const;
export type CallPlatform = (typeof CALL_PLATFORMS)[number];

/** `saver` spares the battery. */
export const VIDEO_QUALITIES = ['standard', 'saver', 'high'] as const;
export type VideoQuality = (typeof VIDEO_QUALITIES)[number];

/** Where a phone plays a call's sound. */
export const SOUND_OUTPUTS = ['earpiece', 'speaker', 'bluetooth', 'headphones', 'car', 'other'] as const;
export type SoundOutput = (typeof SOUND_OUTPUTS)[number];

/** The files that a call presents as a picture. */
export const PRESENTABLE_PICTURE_KINDS: readonly FileKind[] = ['png', 'jpeg', 'gif', 'webp'];

type FileToPresent = { kind: FileKind; scan: string; viewable: boolean; arriving?: unknown };

/** Documents are presented as pages, and pictures as they are. */
export const isPresentable = ({ kind, scan, viewable, arriving }: FileToPresent): boolean =>
  scan !== 'pending' &&
  !arriving &&
  (presentableKinds.includes(kind) || (viewable && PRESENTABLE_PICTURE_KINDS.includes(kind)));

/** The topic of the call's data channel on which marks travel. */
export const CALL_MARKS_KEY = 'varno.call.marks';

/** What a person's separate connection for a shared screen is called, after their identity. */
export const SCREEN_TRACK_SUFFIX = '.screen';
/** The same for the sound that a phone carries by itself. */
export const SOUND_TRACK_SUFFIX = '.audio';

/** The identity of the person to whom a media connection belongs. */
export const trackOwnerIdentity = (connection: string): string =>
  connection.replace(/\.(?:audio|screen)$/, '');
