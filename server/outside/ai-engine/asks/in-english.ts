/**
 * What people ask most, said plainly in German or Arabic, put into the English that the other rules know. A sentence counts only
 * where all of it is understood. Names, and the words that tickets are about, stay as they were said.
 */
type Spoken = { words: string; language: 'de' | 'ar' };
type Groups = Readonly<Record<string, string>>;
/**
 * The function gets the named groups of the pattern after `partsInEnglish` has put them into
 * English.
 */
type Rule = readonly [RegExp, (groups: Groups) => string];

/** Nothing where it is said in another language, or in other words. */
export function inEnglish(said: string): Spoken | undefined {
  // Arabic vowel marks go and Arabic digits become 0 to 9 before any pattern is tried: the code of
  // ١ is 0x661, and modulo 16 that is 1. One polite opening is cut, but it needs a space or comma
  // after it, so a mere "Hallo" still reaches the greetings.
  const plain = inPlainLetters(said)
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^(?:hallo|hey|bitte|kannst du|könntest du|sibbo|من فضلك|لو سمحت|سيبو)[ ,،]+/i, '')
    .replace(/(?:,? (?:bitte|danke)|،? (?:من فضلك|شكرا))?[.!?؟]*$/i, '');
  for (const language of ['de', 'ar'] as const) {
    const { sentences, ...parts } = LANGUAGES[language];
    // The order counts: the first sentence that matches and has all its parts understood wins. One
    // that matches with an unknown part does not end the search, so a later pattern may still read
    // the same words.
    for (const [pattern, put] of sentences) {
      const found = pattern.exec(plain);
      // A pattern without named groups, such as the one for "undo", gives no `groups`; the empty
      // object then counts as understood.
      const english = found && partsInEnglish(found.groups ?? {}, parts);
      if (english) return { words: put(english), language };
    }
  }
  return undefined;
}

/** Arabic leaves its vowels out, most often. */
const inPlainLetters = (text: string): string =>
  text.replaceAll(/[\u064B-\u0652]/g, '').replaceAll(/[٠-٩]/g, (digit) => String(digit.charCodeAt(0) % 16));

/**
 * The keys are the names of the groups that need translating. Each pattern has to cover its group
 * from ^ to $, because `replace` would leave the rest in German or Arabic.
 */
type Parts = Readonly<Record<'them' | 'when' | 'who', readonly (readonly [RegExp, string])[]>>;

/** Nothing where one of them is not understood. */
function partsInEnglish(groups: Groups, parts: Parts): Groups | undefined {
  const english: Record<string, string> = {};
  for (const [name, said = ''] of Object.entries(groups)) {
    // A group without a table, such as `words` in a reply, passes through as it was said.
    const known = Object.hasOwn(parts, name) ? parts[name as keyof Parts] : undefined;
    const rule = known?.find(([pattern]) => pattern.test(said));
    // An optional group that was not said arrives as an empty string and is let through, for
    // `free` and `events` have a default. Other unknown words refuse the sentence: "irgendwann" is
    // in no table, so no reminder is made of it.
    if (known && !rule && said !== '') return undefined;
    english[name] = rule ? said.replace(...rule) : said;
  }
  return english;
}

const give = ({ them, who }: Groups) => `give ${them} to ${who}`;
const close = ({ them }: Groups) => `mark ${them} done`;
const spam = ({ them }: Groups) => `mark ${them} as spam`;
const show = ({ them }: Groups) => `show ${them}`;
const reply = ({ who, words }: Groups) => `reply to everyone from ${who}: ${words}`;
const remind = ({ them, when }: Groups) => `remind me about ${them} ${when}`;
const snooze = ({ them, when }: Groups) => `snooze ${them} until ${when}`;
/**
 * `||` and not `??`: a time that nobody said is an empty string here, not undefined.
 */
const free = ({ when }: Groups) => `when am I free ${when || 'this week'}`;
const events = ({ when }: Groups) => `what do I have planned ${when || 'today'}`;

/**
 * In `them` the first pattern that fits wins, so the loose ones stand last: "diese" would
 * otherwise mean tickets about "dies", and "Heizungstickets" tickets about "Heizungsticket". The
 * lazy match leaves the joining s out, which gives "Heizung". The last pattern turns "alles" away,
 * so that "Schließe alles" is not taken for a topic. `who` takes a name as it is, while `when` has
 * no Saturday or Sunday: "Stelle es bis Samstag zurück" is not understood.
 */
const GERMAN: Parts & { sentences: readonly Rule[] } = {
  them: [
    [/^sie$/i, 'them'],
    [/^(?:es|das|dies|diese[sn]?)(?: ticket| e-?mail)?$/i, 'this'],
    [/^(?:das |die )?(?:ticket |e-?mail |nummer |nr\. ?)?#?(\d{1,9})$/i, '#$1'],
    [/^alles von (.+)$/i, 'everything from $1'],
    [/^(?:alle |die |das )?(?:tickets?|e-?mails?) (?:von|vom) (?:der |dem )?(.+)$/i, 'all tickets from $1'],
    [
      /^(?:alle |die |das )?(?:tickets?|e-?mails?) (?:zur|zum|zu|über|wegen) (?:der |die |das |den |dem )?(.+)$/i,
      'all tickets about $1',
    ],
    [/^meine (?:offenen )?tickets$/i, 'my tickets'],
    [/^(?:alle |die )dringenden tickets$/i, 'all urgent tickets'],
    [/^(?:alle |die |das )?(\p{L}{3,}?)s?-?tickets?$/iu, 'all tickets about $1'],
    // "die Rechnungen": tickets say "Rechnung", too.
    [/^(?:alle |die |das )?(?!alles?$|nichts$|etwas$)(\p{L}{4,}?)(?:en|n|e|s)?$/iu, 'all tickets about $1'],
  ],
  who: [
    [/^(?:mir|mich)$/i, 'me'],
    [/^(.+)$/, '$1'],
  ],
  when: [
    [/^heute$/i, 'today'],
    [/^morgen$/i, 'tomorrow'],
    [/^diese woche$/i, 'this week'],
    [/^(?:nächste woche|in der nächsten woche)$/i, 'next week'],
    [/^(?:am )?montag$/i, 'Monday'],
    [/^(?:am )?dienstag$/i, 'Tuesday'],
    [/^(?:am )?mittwoch$/i, 'Wednesday'],
    [/^(?:am )?donnerstag$/i, 'Thursday'],
    [/^(?:am )?freitag$/i, 'Friday'],
  ],
  sentences: [
    [/^(?:gib|geben sie|übergib) (?<them>.+) an (?<who>.+)$/i, give],
    [
      /^(?:gib|geben sie|übergib) (?<who>\S+(?: \S+){0,3}?) (?<them>(?:die|das|alles?|diese[sn]?|meine|tickets?|#?\d).*)$/i,
      give,
    ],
    [/^(?:gib|geben sie) (?<them>es|das|dies|sie) (?<who>\S+(?: \S+)?)$/i, give],
    [
      /^weisen? (?:sie )?(?<who>\S+(?: \S+){0,3}?) (?<them>(?:die|das|alles?|diese[sn]?|tickets?|#?\d).*) zu$/i,
      give,
    ],
    [/^(?:schlie(?:ß|ss)en? (?:sie )?|schlie(?:ß|ss) |erledige )(?<them>.+)$/i, close],
    [/^(?:markiere?|setze?) (?<them>.+) (?:als|auf) (?:erledigt|geschlossen)$/i, close],
    [/^(?:markiere?|melde) (?<them>.+) als spam$/i, spam],
    [/^(?:zeige?|suche?|finde)(?: mir| uns)? (?<them>.+)$/i, show],
    [/^(?:antworte|schreibe?) (?<who>[^:]+): ?(?<words>.+)$/is, reply],
    [/^stelle? (?<them>.+) bis (?<when>.+) zurück$/i, snooze],
    [/^räume? meinen posteingang auf$/i, () => 'sort my inbox'],
    [/^wie viele(?: tickets)? brauchen meine antwort$/i, () => 'how many tickets need my reply'],
    [/^erinnere mich (?<when>.+?) an (?<them>.+)$/i, remind],
    [/^wann (?:bin|habe) ich (?:(?<when>.+) )?(?:frei|zeit)$/i, free],
    [/^was (?:habe ich|steht) (?:(?<when>.+?) ?)?(?:vor|an)$/i, events],
    [/^(?:hallo|moin|servus|guten (?:morgen|tag|abend))$/i, () => 'hello'],
    [/^(?:danke(?: schön| sehr| dir)?|vielen dank|super|prima)$/i, () => 'thanks'],
    [/^(?:hilfe|hilf mir|wer bist du|was kannst du(?: alles)?)$/i, () => 'help'],
    [/^(?:rückgängig|mach (?:es|das) rückgängig)$/i, () => 'undo'],
    [/^wer schuldet uns (?:noch )?(?:geld|etwas)$/i, () => 'who owes us money'],
  ],
};

/**
 * A vowel mark written into these patterns would never match, since `inEnglish` has removed them
 * from the text. [أا] accepts an alef with or without its hamza. The word for "it" can hang on the
 * verb, so أسندها and أجلها have sentences of their own. Monday is the one weekday that `when`
 * knows.
 */
const ARABIC: Parts & { sentences: readonly Rule[] } = {
  them: [
    [/^(?:هذه|هذا)(?: التذكرة| الرسالة)?$/, 'this'],
    [/^(?:التذكرة |تذكرة )?(?:رقم )?#?(\d{1,9})$/, '#$1'],
    [/^كل شيء من (.+)$/, 'everything from $1'],
    [/^(?:كل |جميع )?(?:التذاكر|تذاكر|الرسائل|رسائل) من (.+)$/, 'all tickets from $1'],
    [/^(?:كل |جميع )?(?:التذاكر|تذاكر|الرسائل|رسائل) (?:عن|حول|بشأن) (.+)$/, 'all tickets about $1'],
    [/^تذاكري$/, 'my tickets'],
    [/^(?:كل |جميع )?(?:تذاكر|رسائل) (\p{L}{2,})$/u, 'all tickets about $1'],
  ],
  who: [
    [/^(?:لي|إلي)$/, 'me'],
    [/^(.+)$/, '$1'],
  ],
  when: [
    [/^اليوم$/, 'today'],
    [/^غدا$/, 'tomorrow'],
    [/^هذا الأسبوع$/, 'this week'],
    [/^الأسبوع (?:القادم|المقبل)$/, 'next week'],
    [/^(?:يوم )?الاثنين$/, 'Monday'],
  ],
  sentences: [
    [/^(?:[أا]عط|[أا]سند|سلم) (?<them>.+) [إا]لى (?<who>.+)$/, give],
    [/^[أا]سندها [إا]لى (?<who>.+)$/, ({ who }) => `give it to ${who}`],
    [/^[أا]جلها حتى (?<when>.+)$/, ({ when }) => `snooze it until ${when}`],
    [/^[أا]غلق (?<them>.+)$/, close],
    [/^رتب بريدي الوارد$/, () => 'sort my inbox'],
    [/^كم (?:منها يحتاج|تذكرة تحتاج) [إا]لى ردي$/, () => 'how many tickets need my reply'],
    [/^ضع علامة (?:منجز|مكتمل|تم) على (?<them>.+)$/, close],
    [/^(?:[أا]ظهر|اعرض|[أا]رني|ابحث عن) (?<them>.+)$/, show],
    [/^(?:رد على|اكتب [إا]لى) (?<who>[^:]+): ?(?<words>.+)$/s, reply],
    [/^ذكرني (?<when>اليوم|غدا) (?:بـ ?|ب)(?<them>.+)$/, remind],
    [/^متى (?:[أا]كون|[أا]نا) (?:متاحا?|متفرغا?)(?: (?<when>.+))?$/, free],
    [/^ما (?:لدي|عندي)(?: (?<when>.+))?$/, events],
    [/^(?:مرحبا|[أا]هلا|السلام عليكم|صباح الخير|مساء الخير)$/, () => 'hello'],
    [/^(?:شكرا(?: جزيلا)?|ممتاز)$/, () => 'thanks'],
    [/^(?:مساعدة|ساعدني|من [أا]نت|ماذا يمكنك [أا]ن تفعل)$/, () => 'help'],
    [/^(?:تراجع|تراجع عن (?:ذلك|هذا))$/, () => 'undo'],
    [/^من يدين لنا(?: بالمال)?$/, () => 'who owes us money'],
  ],
};

/**
 * The keys are the languages that `inEnglish` goes through and returns. Another one needs an entry
 * here, in `Spoken` and in the list of that loop.
 */
const LANGUAGES = { de: GERMAN, ar: ARABIC };
