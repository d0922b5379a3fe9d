/**
 * Letters to customers that plain rules write, in the language in which the person uses the app. They stand on a card first, where
 * every word of them can be changed.
 */
import { firstNameOf } from '#server/domains/people/public/members.ts';
import { fillPlaceholders, type WordValues } from '#shared/words.ts';
import { capital } from './plain-answers.ts';

const LETTERS = {
  en: {
    hello: 'Hello,',
    helloTo: 'Hello {name},',
    thanks: 'Thank you for your email. We will look into it and get back to you.',
    // The server puts the time there, as people may still choose another one.
    booked: 'We have booked your appointment for {time:en}. Does that suit you?',
    file: 'Here is “{title}”, as an attachment.',
    fileAgain: 'Here is “{title}” once more, as an attachment.',
    invoice: 'Invoice {number}',
    owed: '{amount} of our invoice {number} is still open. It was due on {day}. Could you look into it?',
    owedToo: '{amount} of invoice {number} is open as well.',
    paid: 'If you have paid it meanwhile, there is nothing more to do.',
  },
  de: {
    hello: 'Guten Tag,',
    helloTo: 'Guten Tag {name},',
    thanks: 'vielen Dank für Ihre E-Mail. Wir kümmern uns darum und melden uns bei Ihnen.',
    booked: 'Ihr Termin ist gebucht: {time:de}. Passt er Ihnen?',
    file: 'im Anhang finden Sie „{title}“.',
    fileAgain: 'im Anhang finden Sie noch einmal „{title}“.',
    invoice: 'Rechnung {number}',
    owed: 'von unserer Rechnung {number} sind noch {amount} offen. Sie war am {day} fällig. Könnten Sie das bitte prüfen?',
    owedToo: 'Von Rechnung {number} sind ebenfalls {amount} offen.',
    paid: 'Falls Sie inzwischen bezahlt haben, ist nichts weiter zu tun.',
  },
  ar: {
    hello: 'مرحبًا،',
    helloTo: 'مرحبًا {name}،',
    thanks: 'شكرًا على رسالتكم. سننظر في الأمر ونعود إليكم.',
    booked: 'حجزنا موعدكم: {time:ar}. هل يناسبكم ذلك؟',
    file: 'تجدون «{title}» في المرفقات.',
    fileAgain: 'تجدون «{title}» في المرفقات مرة أخرى.',
    invoice: 'الفاتورة {number}',
    owed: 'ما زال مبلغ {amount} من فاتورتنا {number} غير مدفوع. كان موعد استحقاقها {day}. هل يمكنكم مراجعة الأمر؟',
    owedToo: 'ما زال مبلغ {amount} من الفاتورة {number} غير مدفوع أيضًا.',
    paid: 'إذا كنتم قد سددتم المبلغ في هذه الأثناء، فلا يلزم أي شيء آخر.',
  },
};
type LetterLanguage = keyof typeof LETTERS;
type Sentence = keyof (typeof LETTERS)['en'];

/** In languages that the app does not speak yet, its people read English. */
export const letterLanguage = (language = 'en'): LetterLanguage =>
  Object.hasOwn(LETTERS, language) ? (language as LetterLanguage) : 'en';

export const sentence = (language: LetterLanguage, key: Sentence, values: WordValues = {}): string =>
  fillPlaceholders(LETTERS[language][key], values);

/** `said`: what stands below the greeting. German goes on with a small letter there. */
export function letterTo(customer: string | null, said: string, language: LetterLanguage): string {
  const name = customer && !customer.includes('@') ? calledIn(language, customer) : null;
  const greeting = sentence(language, name ? 'helloTo' : 'hello', { name: name ?? '' });
  return `${greeting}\n\n${language === 'de' ? said : capital(said)}${/[.!?؟]$/.test(said) ? '' : '.'}`;
}

/** Of more than two words it is a company, more often than not. In German, only friends say the first name alone. */
const calledIn = (language: LetterLanguage, customer: string): string =>
  language === 'de' || customer.split(' ').length > 2 ? customer : firstNameOf(customer);
