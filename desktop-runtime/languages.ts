/** The languages that the person chose for their system. */

/** What Chromium speaks itself, which is what an app's own locale can be. */
const SPOKEN =
  'af am ar bg bn ca cs da de el en-GB en-US es es-419 et fa fi fil fr gu he hi hr hu id it ja kn ko lt lv ml mr ms nb nl pl pt-BR pt-PT ro ru sk sl sr sv sw ta te th tr uk ur vi zh-CN zh-TW'.split(
    ' ',
  );
const BY_LANGUAGE: Record<string, string> = { en: 'en-US', pt: 'pt-BR', zh: 'zh-CN', no: 'nb', tl: 'fil' };

let chosen: string[] | undefined;

/** `LANGUAGE` is a list and counts first; the others name one language with its country and encoding. */
function fromEnvironment({ LANGUAGE, LC_ALL, LC_MESSAGES, LANG }: NodeJS.ProcessEnv): string[] {
  const names = [...(LANGUAGE ?? '').split(':'), LC_ALL || LC_MESSAGES || LANG || ''];
  const tags = names.map((name) => name.replace(/[.@].*$/, '').replace('_', '-'));
  const withPlainOnes = tags.flatMap((tag) => [tag, tag.replace(/-.*$/, '')]);
  return [...new Set(withPlainOnes)].filter((tag) => tag && tag !== 'C' && tag !== 'POSIX');
}

export const preferredLanguages = (): string[] => chosen ?? fromEnvironment(process.env);

/** A person who changes the system's languages while the app runs. */
export function chooseLanguages(tags: string[]): void {
  chosen = tags;
}

export function ownLocale(): string {
  for (const tag of preferredLanguages()) {
    const plain = tag.replace(/-.*$/, '');
    const found = [tag, BY_LANGUAGE[plain] ?? plain].find((name) => SPOKEN.includes(name));
    if (found) return found;
  }
  return 'en-US';
}
