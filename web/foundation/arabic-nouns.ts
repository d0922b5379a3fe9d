/**
 * What an Arabic noun does after a number: "5 أيام", but "12 يومًا" and "100 يوم". Catalogues have one text for all counts
 * but one, so its noun is put right when the number is known. Of 0 and 2 the text stays as it is written.
 */
import type { WordValues } from '#shared/words.ts';

/** For 3 to 10, for 11 to 99, and for whole hundreds. */
type Forms = readonly [few: string, many: string, hundred: string];

/** The plural and its singular. Those for 11 to 99 end in "ًا" unless they are feminine. */
const NOUNS = `
  أجزاء جزء|أجهزة جهاز|أحرف حرف|أرقام رقم|أسئلة سؤال|أسطر سطر|أشخاص شخص|أشهر شهر|أصوات صوت|أعضاء عضو|أمور أمر|أوامر أمر
  أيام يوم|إجراءات إجراء|اقتراحات اقتراح|تخمينات تخمين|تذاكر تذكرة|تذكيرات تذكير|تغييرات تغيير|توصيات توصية|ثوانٍ ثانية
  حقول حقل|خطوات خطوة|دقائق دقيقة|ردود رد|رسائل رسالة|روابط رابط|ساعات ساعة|صفحات صفحة|صور صورة|ضيوف ضيف|عملاء عميل
  عمليات عملية|عناصر عنصر|عناوين عنوان|فئات فئة|فواتير فاتورة|قرارات قرار|قنوات قناة|قواعد قاعدة|كلمات كلمة|لاعبين لاعب
  لوحات لوحة|مؤسسات مؤسسة|محادثات محادثة|مرات مرة|مراجعات مراجعة|مربعات مربع|مسودات مسودة|ملاحظات ملاحظة|ملخصات ملخص
  مهام مهمة|مواعيد موعد|نقاط نقطة`;

/** Nouns that belong to another one, or bring an adjective along. */
const PHRASES: readonly Forms[] = [
  ['أجزاء تنتظر', 'جزءًا ينتظر', 'جزء ينتظر'],
  ['أجهزة تلفاز', 'جهاز تلفاز', 'جهاز تلفاز'],
  ['أسئلة مفتوحة', 'سؤالًا مفتوحًا', 'سؤال مفتوح'],
  ['أسطر أخرى', 'سطرًا آخر', 'سطر آخر'],
  ['إشارات وردود جديدة', 'من الإشارات والردود الجديدة', 'من الإشارات والردود الجديدة'],
  ['اقتراحات توجيه', 'اقتراح توجيه', 'اقتراح توجيه'],
  ['ردود مُعدّة', 'ردًا مُعدًّا', 'رد مُعدّ'],
  ['صناديق بريد', 'صندوق بريد', 'صندوق بريد'],
  ['عروض أسعار', 'عرض أسعار', 'عرض أسعار'],
  ['عملاء متأخرون', 'عميلًا متأخرًا', 'عميل متأخر'],
  ['مقاطع فيديو قصيرة', 'مقطع فيديو قصيرًا', 'مقطع فيديو قصير'],
  ['مقاطع فيديو', 'مقطع فيديو', 'مقطع فيديو'],
  ['ملخصات للموافقة عليها', 'ملخصًا للموافقة عليه', 'ملخص للموافقة عليه'],
];

const all: readonly Forms[] = [
  ...PHRASES,
  ...NOUNS.trim()
    .split(/[|\n]/)
    .map((noun): Forms => {
      const [few = '', one = ''] = noun.trim().split(' ');
      return [few, one.endsWith('ة') ? one : `${one}${one.endsWith('اء') ? 'ً' : 'ًا'}`, one];
    }),
];
const formsOf = new Map(all.toReversed().flatMap((forms) => forms.map((form) => [form, forms] as const)));
const longestFirst = [...formsOf.keys()].toSorted((a, b) => b.length - a.length).join('|');
const COUNTED = new RegExp(`\\{(\\w+)\\} (${longestFirst})(?![\\u0621-\\u0652])`, 'g');

/** A text whose numbers are not filled in yet, with its nouns as they ask for. */
export const withCountedNouns = (text: string, values: WordValues): string =>
  text.replace(COUNTED, (place, name: string, noun: string) => {
    const forms = formsOf.get(noun);
    // Large ones come with their digits in groups.
    const count = Number(String(values[name] ?? '').replaceAll(',', ''));
    if (!forms || !Number.isInteger(count) || count < 3) return place;
    const rest = count % 100;
    return `{${name}} ${forms[rest > 10 ? 1 : rest > 2 ? 0 : 2]}`;
  });
