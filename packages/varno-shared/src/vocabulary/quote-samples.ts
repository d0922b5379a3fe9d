/** For tests: how mail programs in each language of the app begin an earlier message, in lines. */
import type { Language } from '../languages.ts';

/**
 * The address in angle brackets decides several samples. The Turkish line begins with the name and
 * not with an opening word, so its date alone would leave the head uncertain; the address makes it
 * certain. The second Japanese sample holds none of the words for "wrote" at all: it is known only
 * by a time such as 12:00, followed by an address in angle brackets and a colon at the end.
 * Changing the form of this value can therefore break languages whose words are all in the table.
 */
const ann = 'Ann <ann@mail.example>';

/**
 * Each inner array is one head, its strings the lines in order. The record type asks for an entry
 * for each `Language`, so a new language needs samples too. A header needs all four kinds of line,
 * in any order: the German one begins with the date. The Italian head is split before "ha
 * scritto:", so its two lines must be joined before they are known, and it has a length of 2.
 * Bengali, Arabic and Persian samples keep their own digits, which the date pattern must accept.
 * Every sample must count as certain, since the test puts unmarked text below it.
 */
export const quoteSamples: Readonly<Record<Language, readonly (readonly string[])[]>> = {
  en: [
    ['From: Ann', 'Sent: Wednesday, January 3, 2024 12:00 PM', 'To: Kim', 'Subject: Tap'],
    [`On Wed, Jan 3, 2024 at 12:00 PM Service`, '<ann@mail.example> wrote:'],
    ['-----Original Message-----'],
  ],
  es: [
    ['De: Ann', 'Enviado el: miércoles, 3 de enero de 2024 12:00', 'Para: Kim', 'Asunto: Tap'],
    [`El mié, 3 ene 2024 a las 12:00, ${ann} escribió:`],
  ],
  fr: [
    ['De : Ann', 'Envoyé : mercredi 3 janvier 2024 12:00', 'À : Kim', 'Objet : Tap'],
    [`Le mer. 3 janv. 2024 à 12:00, ${ann} a écrit :`],
  ],
  pt: [
    ['De: Ann', 'Enviada em: quarta-feira, 3 de janeiro de 2024 12:00', 'Para: Kim', 'Assunto: Tap'],
    ['Às 12:00 de 03/01/2024, Ann escreveu:'],
  ],
  de: [
    ['Gesendet: Mittwoch, 03. Januar 2024 um 12:00 Uhr', `Von: ${ann}`, 'An: Kim', 'Betreff: Tap'],
    ['Am 03.01.24 um 12:00 schrieb Ann:'],
    ['-------- Weitergeleitete Nachricht --------'],
  ],
  it: [
    ['Da: Ann', 'Inviato: mercoledì 3 gennaio 2024 12:00', 'A: Kim', 'Oggetto: Tap'],
    [`Il giorno mer 3 gen 2024 alle ore 12:00 ${ann}`, 'ha scritto:'],
  ],
  pl: [
    ['Od: Ann', 'Wysłano: środa, 3 stycznia 2024 12:00', 'Do: Kim', 'Temat: Tap'],
    [`śr., 3 sty 2024 o 12:00 ${ann} napisał(a):`],
    ['W dniu 3.01.2024 o 12:00, Ann pisze:'],
  ],
  tr: [
    ['Kimden: Ann', 'Gönderildi: 3 Ocak 2024 Çarşamba 12:00', 'Kime: Kim', 'Konu: Tap'],
    [`${ann}, 3 Oca 2024 Çar, 12:00 tarihinde şunu yazdı:`],
  ],
  hi: [
    ['प्रेषक: Ann', 'भेजा गया: 3 जनवरी 2024 12:00', 'प्रति: Kim', 'विषय: Tap'],
    [`बुध, 3 जन॰ 2024 को 12:00 pm बजे को ${ann} ने लिखा:`],
  ],
  pa: [
    ['ਵੱਲੋਂ: Ann', 'ਭੇਜਿਆ: 3 ਜਨਵਰੀ 2024 12:00', 'ਵੱਲ: Kim', 'ਵਿਸ਼ਾ: Tap'],
    [`ਬੁੱਧ, 3 ਜਨ 2024 ਨੂੰ 12:00 ਬਾ.ਦੁ. ਵਜੇ ${ann} ਨੇ ਲਿਖਿਆ:`],
  ],
  ur: [
    ['منجانب: Ann', 'بھیجا گیا: 3 جنوری 2024 12:00', 'بنام: Kim', 'موضوع: Tap'],
    [`بدھ، 3 جنوری، 2024 کو 12:00 PM بجے ${ann} نے لکھا:`],
  ],
  ta: [
    ['அனுப்புநர்: Ann', 'அனுப்பப்பட்டது: 3 ஜனவரி 2024 12:00', 'பெறுநர்: Kim', 'பொருள்: Tap'],
    [`புத., 3 ஜன., 2024, பிற்பகல் 12:00 அன்று, ${ann} எழுதியது:`],
  ],
  si: [
    ['වෙතින්: Ann', 'යැවූ: 2024 ජනවාරි 3 12:00', 'වෙත: Kim', 'මාතෘකාව: Tap'],
    [`2024 ජන 3, බදාදා දින 12:00 ට ${ann} ලිව්වා:`],
  ],
  bn: [
    ['থেকে: Ann', 'পাঠানো হয়েছে: ৩ জানুয়ারী, ২০২৪ ১২:০০', 'প্রতি: Kim', 'বিষয়: Tap'],
    [`বুধ, ৩ জানু, ২০২৪ তারিখে ১২:০০ PM টায় ${ann} লিখেছেন:`],
  ],
  tl: [
    ['Mula kay: Ann', 'Ipinadala: Miyerkules, Enero 3, 2024 12:00', 'Para kay: Kim', 'Paksa: Tap'],
    [`Noong Miy, Ene 3, 2024 nang 12:00 PM, sumulat si ${ann}:`],
  ],
  vi: [
    ['Từ: Ann', 'Đã gửi: Thứ Tư, 3 tháng 1, 2024 12:00', 'Đến: Kim', 'Chủ đề: Tap'],
    [`Vào Th 4, 3 thg 1, 2024 vào lúc 12:00 ${ann} đã viết:`],
  ],
  zh: [
    ['发件人: Ann', '发送时间: 2024年1月3日 12:00', '收件人: Kim', '主题: Tap'],
    [`${ann} 于2024年1月3日周三 12:00写道：`],
    ['在 2024/1/3 12:00, Ann 写道:'],
  ],
  ja: [
    ['差出人: Ann', '送信日時: 2024年1月3日 12:00', '宛先: Kim', '件名: Tap'],
    [`2024年1月3日(水) 12:00 ${ann}:`],
  ],
  ko: [
    ['보낸 사람: Ann', '보낸 날짜: 2024년 1월 3일 수요일 오후 12:00', '받는 사람: Kim', '제목: Tap'],
    [`2024년 1월 3일 (수) 오후 12:00, ${ann}님이 작성:`],
  ],
  ar: [
    ['من: Ann', 'تم الإرسال: الأربعاء، ٣ يناير ٢٠٢٤ ١٢:٠٠', 'إلى: Kim', 'الموضوع: Tap'],
    [`في الأربعاء، ٣ يناير ٢٠٢٤ في ١٢:٠٠ م تمت كتابة ما يلي بواسطة ${ann}:`],
    ['على 3/1/24 12:00، كتب Ann:'],
  ],
  fa: [
    ['از: Ann', 'ارسال شده: چهارشنبه ۱۳ دی ۱۴۰۲ ۱۲:۰۰', 'به: Kim', 'موضوع: Tap'],
    [`در تاریخ چهارشنبه ۳ ژانویهٔ ۲۰۲۴،‏ ۱۲:۰۰ ${ann} نوشت:`],
  ],
  ml: [
    ['പ്രേഷകൻ: Ann', 'അയച്ച തീയതി: 2024 ജനുവരി 3 12:00', 'സ്വീകർത്താവ്: Kim', 'വിഷയം: Tap'],
    [`2024 ജനു 3, ബുധൻ 12:00 PM-ന് ${ann} എഴുതി:`],
  ],
};
