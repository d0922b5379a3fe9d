/** The languages of Halvo Varno, in the order in which they are listed everywhere. */
export const LANGUAGES = [
  'en', 'es', 'fr', 'pt', 'de', 'it', 'pl', 'tr', 'hi', 'pa', 'ur', 'ta', 'si', 'bn', 'tl', 'vi', 'zh', 'ja', 'ko',
  'ar', 'fa', 'ml',
] as const; // biome-ignore format: one list, read at a glance

export type Language = (typeof LANGUAGES)[number];

/** Each language's name in the language itself and in English. */
export const LANGUAGE_NAMES: Record<Language, { own: string; english: string }> = {
  en: { own: 'English', english: 'English' },
  es: { own: 'Español', english: 'Spanish' },
  fr: { own: 'Français', english: 'French' },
  pt: { own: 'Português', english: 'Portuguese' },
  de: { own: 'Deutsch', english: 'German' },
  it: { own: 'Italiano', english: 'Italian' },
  pl: { own: 'Polski', english: 'Polish' },
  tr: { own: 'Türkçe', english: 'Turkish' },
  hi: { own: 'हिन्दी', english: 'Hindi' },
  pa: { own: 'ਪੰਜਾਬੀ', english: 'Punjabi' },
  ur: { own: 'اردو', english: 'Urdu' },
  ta: { own: 'தமிழ்', english: 'Tamil' },
  si: { own: 'සිංහල', english: 'Sinhala' },
  bn: { own: 'বাংলা', english: 'Bengali' },
  tl: { own: 'Tagalog', english: 'Tagalog' },
  vi: { own: 'Tiếng Việt', english: 'Vietnamese' },
  zh: { own: '简体中文', english: 'Chinese (Simplified)' },
  ja: { own: '日本語', english: 'Japanese' },
  ko: { own: '한국어', english: 'Korean' },
  ar: { own: 'العربية', english: 'Arabic' },
  fa: { own: 'فارسی', english: 'Persian' },
  ml: { own: 'മലയാളം', english: 'Malayalam' },
};

const RIGHT_TO_LEFT: readonly Language[] = ['ar', 'fa', 'ur'];

/** Codes that devices use for languages we list under another code. */
const ALIASES: Readonly<Record<string, Language>> = { fil: 'tl', prs: 'fa' };

export function isLanguage(code: unknown): code is Language {
  return (LANGUAGES as readonly unknown[]).includes(code);
}

export function writingDirection(language: Language): 'ltr' | 'rtl' {
  return RIGHT_TO_LEFT.includes(language) ? 'rtl' : 'ltr';
}

/** The first of a device's preferred languages that we speak, else English. */
export function languageFromTags(tags: readonly string[]): Language {
  for (const tag of tags) {
    const code = tag.split('-', 1)[0]?.toLowerCase() ?? '';
    const language = Object.hasOwn(ALIASES, code) ? ALIASES[code] : code;
    if (isLanguage(language)) return language;
  }
  return 'en';
}
