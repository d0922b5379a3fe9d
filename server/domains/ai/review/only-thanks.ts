/**
 * Whether an e-mail says thank you and nothing else. What is not known here counts as something else, so that "Thanks, but it
 * still leaks" keeps its ticket open.
 */
import { LANGUAGES, type Language } from '#shared/languages.ts';
import { normaliseReplyText } from '#shared/vocabulary/quick-replies.ts';

/**
 * Each field is one string of phrases with commas between them, so a phrase cannot have a comma of
 * its own.
 */
type Said = {
  thanks: string;
  /** What people say around it: to whom, for what, that all is well. */
  besides: string;
  /** Before their name. */
  closings: string;
};

/**
 * Only `thanks` makes a mail a thank-you. `besides` and `closings` are merely allowed next to it:
 * "Perfect" alone is not enough, "Perfect, thanks" is. A phrase added to `besides` closes more
 * mails, so it must not be one that asks for or reports something. The `Record` demands an entry
 * for every language.
 */
const SAID: Record<Language, Said> = {
  en: {
    thanks:
      'thank you, thanks, many thanks, thankyou, thx, ty, much appreciated, i appreciate it, appreciated',
    besides: `hi, hello, hey, dear, oh, wow, all, everyone, team, guys, so, so much, very much, much, a lot, lots, a million, again,
      once again, indeed, really, and, for, your, the, quick, fast, prompt, kind, help, reply, response, answer, support, service,
      for letting me know, for getting back to me, for sorting this, for sorting it, great, perfect, wonderful, excellent, brilliant,
      lovely, super, awesome, amazing, fantastic, great job, good job, ok, okay, got it, noted, received, that helps, that helped,
      that works, it works now, it works, works now, works perfectly, all good, all good now, all set, all sorted, sorted, solved,
      that was quick, that is great, thats great, have a nice day, have a great day, have a good day, have a nice weekend,
      have a great weekend, have a good weekend, you too, same to you`,
    closings:
      'best regards, kind regards, warm regards, regards, best wishes, best, all the best, sincerely, yours, cheers',
  },
  es: {
    thanks: 'gracias, muchas gracias, mil gracias, muchisimas gracias, se lo agradezco, te lo agradezco',
    besides: `hola, buenos dias, buenas tardes, estimados, a todos, equipo, por, por todo, por su, por tu, por la, la, el, ayuda, rapida,
      respuesta, atencion, y, de nuevo, otra vez, perfecto, genial, estupendo, excelente, muy bien, muy amable, vale, de acuerdo, ok,
      recibido, ya funciona, funciona, resuelto, todo bien, que tenga un buen dia, buen dia, buen fin de semana, igualmente`,
    closings: 'saludos, un saludo, saludos cordiales, atentamente, un abrazo',
  },
  fr: {
    thanks: 'merci, merci beaucoup, mille mercis, un grand merci, grand merci, je vous remercie',
    besides: `bonjour, bonsoir, salut, a tous, a vous, a toute l equipe, equipe, bien, pour, pour tout, votre, ton, l, la, le, aide, reponse,
      rapide, rapidite, et, encore, encore une fois, parfait, super, genial, excellent, tres bien, ok, d accord, bien recu, recu, ca marche,
      ca fonctionne, probleme resolu, resolu, tout est bon, bonne journee, bonne soiree, bon week end, a vous aussi`,
    closings: 'cordialement, bien cordialement, bien a vous, salutations, amities',
  },
  pt: {
    thanks: 'obrigado, obrigada, muito obrigado, muito obrigada, agradeco, valeu',
    besides: `ola, oi, bom dia, boa tarde, a todos, equipe, equipa, pela, pelo, por tudo, a, sua, ajuda, resposta, rapida, atencao, e, de novo,
      novamente, mais uma vez, perfeito, otimo, excelente, maravilha, ok, recebido, funcionou, ja funciona, resolvido, tudo certo,
      tenha um bom dia, bom fim de semana, igualmente`,
    closings: 'atenciosamente, cumprimentos, abracos, um abraco, abraco, att',
  },
  de: {
    thanks:
      'danke, vielen dank, herzlichen dank, besten dank, danke schon, dankeschon, tausend dank, lieben dank, vielen lieben dank',
    besides: `hallo, hi, guten tag, guten morgen, moin, liebe, lieber, liebes team, team, sehr, nochmals, noch einmal, euch, ihnen, dir, fur, die, das,
      ihre, eure, deine, schnelle, prompte, hilfe, antwort, ruckmeldung, unterstutzung, und, super, perfekt, prima, toll, klasse, wunderbar,
      ausgezeichnet, alles klar, ok, okay, in ordnung, erhalten, ist angekommen, funktioniert, funktioniert wieder, es funktioniert, jetzt geht es,
      geht wieder, alles gut, erledigt, schonen tag, schones wochenende, einen schonen tag, ein schones wochenende, ebenso, gleichfalls`,
    closings: `viele grüße, liebe grüße, beste grüße, mit freundlichen grüßen, freundliche grüße, herzliche grüße, schöne grüße, gruß, grüße,
      viele grüsse, liebe grüsse, mit freundlichen grüssen, freundliche grüsse, grüsse, lg, mfg, vg`,
  },
  it: {
    thanks: 'grazie, grazie mille, molte grazie, vi ringrazio, la ringrazio, ti ringrazio',
    besides: `ciao, buongiorno, buonasera, salve, a tutti, tante, ancora, di nuovo, per, per tutto, il, la, l, vostro, suo, tuo, aiuto, risposta, veloce,
      rapida, rapidita, e, perfetto, ottimo, fantastico, benissimo, va bene, ok, ricevuto, funziona, ora funziona, risolto, tutto a posto,
      buona giornata, buona serata, buon fine settimana, buon weekend, altrettanto`,
    closings: 'cordiali saluti, saluti, distinti saluti, un saluto',
  },
  pl: {
    thanks: 'dziekuje, dziekuje bardzo, bardzo dziekuje, dzieki, wielkie dzieki, serdecznie dziekuje',
    besides: `dzien dobry, czesc, witam, wszystkim, za, pomoc, szybka, odpowiedz, informacje, jeszcze raz, i, super, swietnie, doskonale, idealnie, ok,
      w porzadku, otrzymalam, otrzymalem, dziala, juz dziala, rozwiazane, wszystko gra, milego dnia, milego weekendu, nawzajem`,
    closings: 'pozdrawiam, pozdrowienia, z powazaniem, serdecznie pozdrawiam',
  },
  tr: {
    thanks:
      'tesekkurler, tesekkur ederim, cok tesekkurler, cok tesekkur ederim, sag olun, sagolun, tesekkur ederiz',
    besides: `merhaba, selam, herkese, tekrar, yardiminiz, hizli, cevabiniz, yanitiniz, desteginiz, icin, ve, harika, mukemmel, super, tamam, aldim, calisiyor,
      simdi calisiyor, cozuldu, her sey yolunda, iyi gunler, iyi hafta sonlari, size de`,
    closings: 'saygilarimla, iyi calismalar, selamlar, sevgiler',
  },
  hi: {
    thanks: 'धन्यवाद, बहुत धन्यवाद, बहुत बहुत धन्यवाद, शुक्रिया, बहुत शुक्रिया, आभार',
    besides:
      'नमस्ते, आपका, आपकी, मदद, सहायता, के लिए, जवाब, फिर से, और, बढ़िया, बहुत अच्छा, ठीक है, मिल गया, काम कर रहा है, शुभ दिन',
    closings: 'सादर, भवदीय',
  },
  pa: {
    thanks: 'ਧੰਨਵਾਦ, ਬਹੁਤ ਧੰਨਵਾਦ, ਬਹੁਤ ਬਹੁਤ ਧੰਨਵਾਦ, ਸ਼ੁਕਰੀਆ, ਮਿਹਰਬਾਨੀ',
    besides: 'ਸਤ ਸ੍ਰੀ ਅਕਾਲ, ਤੁਹਾਡਾ, ਤੁਹਾਡੀ, ਮਦਦ, ਲਈ, ਜਵਾਬ, ਫਿਰ, ਅਤੇ, ਬਹੁਤ ਵਧੀਆ, ਵਧੀਆ, ਠੀਕ ਹੈ, ਮਿਲ ਗਿਆ',
    closings: 'ਆਦਰ ਸਹਿਤ',
  },
  ur: {
    thanks: 'شکریہ, بہت شکریہ, بہت بہت شکریہ, مہربانی',
    besides:
      'السلام علیکم, سلام, آپ کا, آپ کی, مدد, کے لیے, جواب, دوبارہ, اور, بہت اچھا, زبردست, ٹھیک ہے, مل گیا',
    closings: 'والسلام',
  },
  ta: {
    thanks: 'நன்றி, மிக்க நன்றி, மிகவும் நன்றி, ரொம்ப நன்றி',
    besides: 'வணக்கம், உங்கள், உதவிக்கு, பதிலுக்கு, மீண்டும், அருமை, சிறப்பு, சரி, கிடைத்தது',
    closings: 'அன்புடன், இப்படிக்கு',
  },
  si: {
    thanks: 'ස්තුතියි, බොහොම ස්තුතියි, ස්තූතියි, බොහොම ස්තූතියි',
    besides: 'ආයුබෝවන්, ඔබගේ, ඔබේ, උදව්වට, පිළිතුරට, නැවත, හොඳයි, නියමයි, ලැබුණා',
    closings: 'මෙයට',
  },
  bn: {
    thanks: 'ধন্যবাদ, অনেক ধন্যবাদ, অসংখ্য ধন্যবাদ, আপনাকে ধন্যবাদ, আপনাকে অনেক ধন্যবাদ',
    besides: 'নমস্কার, হ্যালো, আপনার, সাহায্যের জন্য, উত্তরের জন্য, আবার, এবং, দারুণ, চমৎকার, ঠিক আছে, পেয়েছি',
    closings: 'শুভেচ্ছা, শুভেচ্ছান্তে',
  },
  tl: {
    thanks: 'salamat, maraming salamat, salamat po, maraming salamat po, thank you, thanks',
    besides:
      'hello, hi, magandang araw, po, sa, inyong, iyong, tulong, sagot, muli, at, ayos, okay, ok, sige, natanggap ko, gumagana na',
    closings: 'gumagalang',
  },
  vi: {
    thanks: 'cảm ơn, cám ơn, xin cảm ơn, cảm ơn bạn, cảm ơn nhiều, cảm ơn rất nhiều, cảm ơn anh, cảm ơn chị',
    besides:
      'xin chào, chào bạn, chào anh, chào chị, đã, giúp đỡ, hỗ trợ, trả lời, nhanh, lần nữa, và, tuyệt vời, tuyệt quá, ok, được rồi, đã nhận được, đã nhận',
    closings: 'trân trọng, thân ái',
  },
  zh: {
    thanks: '谢谢, 非常感谢, 多谢, 感谢, 谢谢您, 谢谢你, 万分感谢',
    besides:
      '您好, 你好, 大家, 您的, 你的, 帮助, 回复, 支持, 快速, 再次, 非常, 太好了, 很好, 好的, 收到, 已收到, 没问题了, 已解决, 祝好, 了, 啦',
    closings: '此致, 敬礼, 祝好',
  },
  ja: {
    thanks:
      'ありがとうございます, ありがとうございました, どうもありがとうございます, ありがとう, 感謝いたします, 感謝します, 助かりました',
    besides:
      'お世話になっております, お世話になります, こんにちは, 早速の, 迅速な, ご返信, ご対応, ご連絡, ご回答, いただき, 頂き, 誠に, 大変, とても, 本当に, どうも, 了解しました, 承知しました, 承知いたしました, 確認しました, 受け取りました, 解決しました, よろしくお願いいたします, よろしくお願いします, 様, さん, を, の, に',
    closings: '敬具',
  },
  ko: {
    thanks: '감사합니다, 고맙습니다, 정말 감사합니다, 대단히 감사합니다, 고마워요, 감사드립니다',
    besides:
      '안녕하세요, 빠른, 답변, 도움, 주셔서, 답장, 다시 한번, 정말, 네, 알겠습니다, 확인했습니다, 잘 받았습니다, 해결되었습니다, 좋은 하루 되세요',
    closings: '드림, 올림',
  },
  ar: {
    thanks: 'شكرا, شكرا لك, شكرا لكم, شكرا جزيلا, شكرا جزيلا لك, جزيل الشكر, أشكرك, أشكركم',
    besides:
      'مرحبا, السلام عليكم, أهلا, على, مساعدتك, مساعدتكم, ردك, ردكم, السريع, مرة أخرى, و, ممتاز, رائع, حسنا, تمام, تم الاستلام, يوم سعيد',
    closings: 'مع التحية, تحياتي, مع أطيب التحيات',
  },
  fa: {
    thanks: 'ممنون, ممنونم, متشکرم, سپاسگزارم, مرسی, خیلی ممنون, خیلی ممنونم, با تشکر, سپاس, تشکر',
    besides:
      'سلام, وقت بخیر, از, شما, کمک, کمکتون, پاسخ, پاسختان, سریع, دوباره, و, عالی, خیلی خوب, باشه, دریافت شد, روز خوش',
    closings: 'با احترام, ارادتمند',
  },
  ml: {
    thanks: 'നന്ദി, വളരെ നന്ദി, ഒരുപാട് നന്ദി',
    besides: 'നമസ്കാരം, നിങ്ങളുടെ, സഹായത്തിന്, മറുപടിക്ക്, വീണ്ടും, കൊള്ളാം, ശരി, കിട്ടി',
    closings: 'സ്നേഹത്തോടെ',
  },
};

/** These stand between their words without a space. */
const WITHOUT_SPACES: readonly Language[] = ['zh', 'ja', 'ko'];
/**
 * A `Set` made from a string takes it apart by code points, so each picture is one entry. They
 * stand here without skin tone or variation selector, since those are removed before the
 * comparison.
 */
const KIND_PICTURES = new Set('👍🙏❤♥😊🙂😀😃😄👌🎉💪🤗');
/** Their colours, and what joins them. */
const BESIDE_PICTURES = /\s|\u200d|\ufe0f|[\u{1f3fb}-\u{1f3ff}]/gu;

/**
 * True for text made of these pictures only. "👍🏽 🙏" loses its space and skin tone, becomes 👍 and
 * 🙏, and passes; one letter among them makes it false.
 */
function isKindPicture(text: string): boolean {
  // `Array.from` goes by code points. Splitting by code units would cut 👍 into two halves that the
  // set does not know.
  const pictures = Array.from(text.slice(0, 100).replace(BESIDE_PICTURES, ''));
  // The length has to be asked for, because `every` is true of an empty list and a blank text
  // would pass as a thank-you.
  return pictures.length > 0 && pictures.every((picture) => KIND_PICTURES.has(picture));
}

/**
 * The phrases go through the same normalising as the mails, otherwise the two would not meet.
 * Empty ones are dropped: an empty alternative in a pattern matches everywhere, and every mail
 * would seem to say thanks.
 */
const phrasesIn = (list: string) =>
  list
    .split(',')
    .map((phrase) => normaliseReplyText(phrase))
    .filter(Boolean);

/**
 * One pattern that finds any phrase of the lists. The phrases are put in unescaped, so what is
 * left of them after normalising must not mean anything special in a regular expression.
 */
function anyPhrase(language: Language, ...lists: readonly string[]): RegExp {
  // Longest first, over all lists together, because an alternation takes the first phrase that
  // fits and not the longest. With "it works" ahead of "it works now", the "now" would be left
  // over and count as something else.
  const phrases = lists.flatMap(phrasesIn).toSorted((one, other) => other.length - one.length);
  // With spaces, a phrase must have a space or an end of the text on both sides, so "ty" is not
  // found in "empty". The lookarounds do not use the space up, so that two neighbours can share
  // it. Chinese, Japanese and Korean phrases match anywhere.
  return WITHOUT_SPACES.includes(language)
    ? new RegExp(phrases.join('|'), 'gu')
    : new RegExp(`(?<![^ ])(?:${phrases.join('|')})(?![^ ])`, 'gu');
}

/**
 * Kept apart by language, since a mail has to be explained by the words of a single one: "Danke,
 * great help" fails in German for "great" and in English for "danke". The patterns are global so
 * that `replace` removes every phrase; use them with `search` and `replace`, as `test` would
 * remember its position between calls.
 */
const patterns = LANGUAGES.map((language) => {
  const { thanks, besides, closings } = SAID[language];
  return { thanks: anyPhrase(language, thanks), all: anyPhrase(language, thanks, besides, closings) };
});
/**
 * All languages in one set, as a closing is compared as a whole line before any language is
 * settled. A "Danke!" may therefore end with "Best regards".
 */
const closings = new Set(LANGUAGES.flatMap((language) => phrasesIn(SAID[language].closings)));

/**
 * Two patterns for a first glance: one for the languages with spaces between words, one for those
 * without.
 */
const anyThanks = [true, false].map((spaced) => {
  const languages = LANGUAGES.filter((language) => WITHOUT_SPACES.includes(language) !== spaced);
  // Only the source is taken over, without the global flag, so `test` starts at the beginning each
  // time and the patterns can be shared by all calls.
  return new RegExp(
    languages.map((language) => anyPhrase(language, SAID[language].thanks).source).join('|'),
    'u',
  );
});

/** Whether it is worth reading: quick, for hundreds of tickets. */
export function mayThank(beginning: string): boolean {
  // It is enough that a thank-you occurs somewhere. "Thanks, but it still leaks" gets through here
  // and is turned down by `isOnlyThanks`. A false is final for `finishedTickets`, which then does
  // not read the messages at all.
  const words = normaliseReplyText(beginning);
  // The pictures are looked for in the text as it came, not in the normalised words.
  return anyThanks.some((thanks) => thanks.test(words)) || isKindPicture(beginning);
}

/** Longer ones tell something. */
const LONGEST = 160;
/**
 * In lines, counted after the closing or the name.
 */
const LONGEST_SIGNATURE = 8;
/**
 * Lines that a phone or mail program adds. They are taken out before anything else, so they count
 * neither as said nor as signature.
 */
const SENT_FROM =
  /^(?:sent from|get outlook|von meinem|gesendet (?:von|mit)|envoyé (?:de|depuis)|enviado (?:desde|do|de)|inviato da|wysłan[eo] z)\b/i;

/** `fresh`: without the e-mail that it answers. `names`: of whoever writes and reads it. */
export function isOnlyThanks(fresh: string, names: readonly string[]): boolean {
  // Names are taken apart into words, so that "Nora" is known from "Nora Finch".
  const known = new Set(names.flatMap((name) => normaliseReplyText(name).split(' ')));
  // What remains of a line without the names: "Hi Nora" becomes "hi", and a line with just a name
  // becomes empty, which is how the end of the text is found below.
  const withoutNames = (line: string) =>
    normaliseReplyText(line)
      .split(' ')
      .filter((word) => !known.has(word))
      .join(' ');
  // The cut comes first, so that a huge mail costs no more than a long one. Lines are trimmed
  // before the filter, because `SENT_FROM` looks at their very beginning.
  const lines = fresh
    .slice(0, 5000)
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '' && !SENT_FROM.test(line));
  // From a line of dashes or underscores on, everything is dropped unread. In "Thanks a lot, Tom,
  // --, We grow trees.", each on its own line, the slogan would otherwise fail as a signature.
  const mark = lines.findIndex((line) => /^(?:--|__)/.test(line));
  // "On Tuesday, Nora wrote:", in whichever language.
  const written = (mark === -1 ? lines : lines.slice(0, mark)).filter(
    (line, place, all) => place !== all.length - 1 || place === 0 || !/\d.*[:\uff1a]$/.test(line),
  );
  // The message ends at the first line that is a closing or nothing but names. The very first line
  // cannot be the end: a greeting such as "Nora," would leave nothing said before it.
  const end = written.findIndex(
    (line, place) => place > 0 && (closings.has(normaliseReplyText(line)) || withoutNames(line) === ''),
  );
  // The closing or name itself goes to neither side. "Thanks," / "Tom" / "It leaks again" ends at
  // "Tom", so "It leaks again" has to pass as a signature and does not.
  const signature = end === -1 ? [] : written.slice(end + 1);
  const said = (end === -1 ? written : written.slice(0, end)).join(' ');
  // Length counts even if every word is known: "Thanks" with a hundred times "very much" is about
  // 1000 characters and stays open. A question mark, Latin, full-width or Arabic, always means
  // that an answer is wanted.
  if (said === '' || said.length > LONGEST || /[?\uff1f؟]/.test(said)) return false;
  // This catches what people add below their name. In "PS: it still leaks" the small "it" gives
  // the sentence away, while "Head of Operations" passes, as "of" is among the few small words
  // allowed. No signature at all is fine.
  if (signature.length > LONGEST_SIGNATURE || !signature.every(isOfSignature)) return false;
  // Pictures need no word of thanks, so they are settled before the languages are asked.
  if (isKindPicture(said)) return true;
  // Names go first, since no list of phrases has them and they would be left over.
  const words = withoutNames(said);
  // One language must both find a thank-you and leave nothing once its phrases are removed.
  // "Perfect" fails the first, "Thank you in advance" the second, because "in advance" remains.
  return patterns.some(
    ({ thanks, all }) => words.search(thanks) !== -1 && words.replace(all, '').trim() === '',
  );
}

/** Names, places and numbers, but no sentence. */
const isOfSignature = (line: string): boolean =>
  /@|\/\/|www\.|\d{3}/i.test(line) ||
  (!/[?!\uff1f\uff01؟]$/.test(line) &&
    line
      .split(/\s+/)
      .every((word) => /^(?:\p{Lu}|[^\p{L}]|(?:of|and|de|der|und|et|y|e|di|da)$)/u.test(word)));
