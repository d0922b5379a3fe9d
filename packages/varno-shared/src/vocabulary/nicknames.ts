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
