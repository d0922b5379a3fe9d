import { fillPlaceholders, type Word, wordKey } from '../words.ts';

export const nicknameCharsPattern = /^[\p{L}\p{M}\p{N} .'-]+$/u;

const endings =
  'com|net|org|info|biz|io|co|uk|us|ca|au|nz|in|pk|de|fr|es|it|nl|me|app|dev|ai|xyz|site|online|shop|ly|gg|tv';

/** Finds what mail and chat programs would turn into a link. */
export const webAddressPattern = new RegExp(`(^|[\\s.])www\\.|[a-z0-9-]\\.(${endings})([.\\s]|$)`, 'i');

export function nameWithNickname(name: string, nickname: string | null | undefined): string {
  const called = nickname?.trim() ?? '';
  const sameAsName = called.toLowerCase() === name.trim().toLowerCase();
  return called && !sameAsName ? `${name} (${called})` : name;
}

export const LONGEST_NICKNAME = 40;

type NicknameProblem = 'email' | 'link' | 'too_long' | 'characters';
type CheckedNickname = { ok: true; nickname: string | null } | { ok: false; problem: NicknameProblem };

/** What was typed, in order, or why it is no nickname. An empty text is none. */
export function checkNickname(typed: string): CheckedNickname {
  const text = typed.normalize('NFC').replace(/[‘’ʼ]/g, "'").replace(/\s+/g, ' ').trim();
  if (text === '') return { ok: true, nickname: null };
  const problem = problemOf(text);
  return problem ? { ok: false, problem } : { ok: true, nickname: text };
}

function problemOf(text: string): NicknameProblem | null {
  if (text.includes('@')) return 'email';
  if (text.includes('://') || webAddressPattern.test(text)) return 'link';
  if (text.length > LONGEST_NICKNAME) return 'too_long';
  return nicknameCharsPattern.test(text) ? null : 'characters';
}

export const NICKNAME_PROBLEMS: Record<NicknameProblem, Word> = {
  too_long: wordKey('Keep it to {n} characters.'),
  characters: wordKey("Use letters, numbers, spaces and . ' - only."),
  email: wordKey('A nickname cannot be an email address.'),
  link: wordKey('A nickname cannot be a link.'),
};

/** In English, as the server tells it. */
export const nicknameProblemText = (problem: NicknameProblem): string =>
  fillPlaceholders(NICKNAME_PROBLEMS[problem], { n: LONGEST_NICKNAME });

/** A square JPEG: its sides in pixels, and how large its file may be. */
export const PROFILE_PICTURE = { side: 256, maxBytes: 204_800 } as const;
