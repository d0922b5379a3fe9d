/** What a language asks of its translations. Each has a file of its own in `languages/`. */
export type LanguageRules = {
  /** The dictionary of `hunspell`, which Debian has as a package of its own. */
  dictionary: string;
  /** What English marks at the end of a text become, where they change. */
  endings?: Readonly<Record<string, string>>;
  /** Whether placeholders keep the order of the English. */
  inOrder?: boolean;
  /** In languages with letters of their own: the Latin words that stay. */
  latin?: RegExp;
  /** Never right, with what to write instead. */
  never: readonly (readonly [form: RegExp, advice: string])[];
  /** Where the English has the first, the translation has the second. */
  terms: readonly (readonly [english: RegExp, own: RegExp])[];
  /** English texts that a rule above does not fit, looked at by somebody. */
  lookedAt: readonly string[];
  /** Words that the dictionary lacks, between spaces or line breaks. */
  words: string;
  /** Texts whose wording is settled. Nobody has to translate them, and nothing else is taken for them. */
  settled: Readonly<Record<string, string>>;
};

/** None for a language that nobody began. */
export async function rulesOf(language: string): Promise<LanguageRules | undefined> {
  const found = await import(`./languages/${language}.ts`).catch((error: { code?: string }) => {
    if (error.code !== 'ERR_MODULE_NOT_FOUND') throw error;
  });
  return found?.rules;
}
