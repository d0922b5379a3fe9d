/**
 * Finds what fits a question by its words: rare words count more than common ones, and what no entry knows counts against
 * all of them. So a question about something else fits nothing.
 */

/** The texts of an entry, and what a word in each is worth. */
type Weighed = readonly (readonly [text: string, weight: number])[];

export type Fit<Entry> = {
  entry: Entry;
  /** 1: all that was asked stands in its weightiest texts. */
  fit: number;
};

/** What questions are made of, whatever they are about, in the languages that have texts to search. */
const SMALL_WORDS = {
  en: `a about all an and any are as at be been but by can cost could did do does doing for from get had has have hello help hey hi
  how i if in into is it its just know like me mine much my need of on or our please question s should show so some t tell thank
  thanks that the their them there these they thing this to up us use using want was way we were what when where which who
  why will with work would you your`,
  de: `aber als am an auch auf aus bei beim bitte da danke das dass dem den der des die du ein eine einem einen einer eines er es
  für geht gibt habe haben hallo hat hilfe ich ihm ihr im in ist kann kein keine können mache machen man mein meine meinem meinen
  mich mir mit möchte muss nach nicht noch oder sich sie sind soll tun über um und uns unser unsere unserem unseren unter vom von
  wann warum was welche wenn wer werden wie will wir wird wo wollen würde zu zum zur`,
  ar: `أريد أستطيع أن أنا أو أي أين إلى الذي التي ثم شكرا شيء على عن عند في كل كيف لا لدي لدينا لماذا لنا لي ما ماذا متى مرحبا مع من
  نحن نريد هذا هذه هل هو هي هناك يمكن يمكنني يمكننا`,
};
export type SearchedLanguage = keyof typeof SMALL_WORDS;

const readSmallWords = new Map<SearchedLanguage, ReadonlySet<string>>();

/** Read once: some search among a few entries for each of thousands of e-mails. */
function smallWords(language: SearchedLanguage): ReadonlySet<string> {
  const words = readSmallWords.get(language) ?? wordsIn(SMALL_WORDS[language], language);
  readSmallWords.set(language, words);
  return words;
}

/** `language`: of the entries, and of those who ask. */
export function wordSearch<Entry>(
  entries: readonly Entry[],
  textsOf: (entry: Entry) => Weighed,
  language: SearchedLanguage = 'en',
): (question: string) => Fit<Entry>[] {
  const wordsOf = (text: string) => wordsIn(text, language);
  const withoutMeaning = smallWords(language);
  const found = new Map<string, Map<number, number>>();
  let heaviest = 0;
  entries.forEach((entry, place) => {
    for (const [text, weight] of textsOf(entry)) {
      heaviest = Math.max(heaviest, weight);
      for (const word of wordsOf(text)) {
        const places = found.get(word) ?? new Map<number, number>();
        places.set(place, Math.max(places.get(place) ?? 0, weight));
        found.set(word, places);
      }
    }
  });
  const rarity = (word: string) => Math.log(1 + entries.length / (found.get(word)?.size ?? 1));
  return (question) => {
    const asked = [...wordsOf(question)].filter((word) => !withoutMeaning.has(word));
    const whole = asked.reduce((sum, word) => sum + rarity(word), 0);
    const sums = new Map<number, number>();
    for (const word of asked) {
      for (const [place, weight] of found.get(word) ?? []) {
        sums.set(place, (sums.get(place) ?? 0) + (rarity(word) * weight) / heaviest);
      }
    }
    return [...sums]
      .flatMap(([place, sum]) => {
        const entry = entries[place];
        return entry === undefined ? [] : { entry, fit: sum / whole };
      })
      .toSorted((a, b) => b.fit - a.fit);
  };
}

/** Scripts that put no spaces between words are read two characters at a time. */
const WITHOUT_SPACES =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Khmer}\p{Script=Lao}\p{Script=Myanmar}]/u;

function wordsIn(text: string, language: SearchedLanguage): Set<string> {
  const plain = text
    .normalize('NFKD')
    // Accents, and the vowels of Arabic.
    .replaceAll(/[\u0300-\u036f]|[\u064b-\u065f\u0670]|[\u0640’']/g, '')
    .toLowerCase();
  const words = plain.match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];
  return new Set(
    words.flatMap((word) => {
      if (!WITHOUT_SPACES.test(word) || word.length < 3) return stems[language](word);
      return Array.from({ length: word.length - 1 }, (_, at) => word.slice(at, at + 2));
    }),
  );
}

/** "connecting", "connected" and "connects" are one word. */
const stems: Record<SearchedLanguage, (word: string) => string> = {
  en: (word) => {
    const short = word.replace(/(?:ing|ies|ied|ed|es|s|e|y)$/, '');
    return short.length < 3 ? word : short.replace(/([b-df-hj-np-tv-z])\1$/, '$1');
  },
  de: (word) => {
    const short = word.replace(/(?:ungen|ung|ern|est|en|em|er|es|et|st|e|n|s|t)$/, '');
    return short.length < 3 ? word : short;
  },
  // The article and what is written together with it; the endings of plurals and of "our".
  ar: (word) => {
    const bare = word.replace(/^(?:[وفبك]?ال|لل|و)(?=.{3})/, '').replaceAll('ى', 'ي');
    const short = bare.replace(/(?:ات|ون|ين|نا|كم|ها|ه|ة|ي)$/, '');
    return short.length < 3 ? bare : short;
  },
};
