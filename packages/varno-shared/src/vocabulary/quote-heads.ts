/**
 * The heads that mail programs write above an earlier message, in the languages of the app and in some more that customers
 * write in: those of Outlook, Gmail, Apple Mail, Thunderbird, GMX and web.de. A new wording is a word in this table.
 */
import type { Language } from '../languages.ts';

type HeadWords = {
  /** The lines "From: …", "Sent: …", "To: …" and "Subject: …". */
  from: string;
  sent: string;
  to: string;
  subject: string;
  /** "On 3 June 2024, Ann wrote:" begins with one of `on`, where the language has such a word, and holds one of `wrote`. */
  on?: string;
  wrote: string;
  /** "-----Original Message-----" and "Begin forwarded message:". */
  original: string;
};

const headWords: Readonly<Record<Language | 'cs' | 'da' | 'fi' | 'hu' | 'nb' | 'nl' | 'ro' | 'ru' | 'sv' | 'uk', HeadWords>> = {
  en: {
    from: 'From',
    sent: 'Sent|Date',
    to: 'To|Cc|CC',
    subject: 'Subject',
    on: 'On|At',
    wrote: 'wrote',
    original: 'Original Message|Original message|Forwarded Message|Forwarded message|Begin forwarded message',
  },
  es: {
    from: 'De|Desde|Remitente',
    sent: 'Enviado|Enviado el|Enviada el|Fecha',
    to: 'Para',
    subject: 'Asunto',
    on: 'El|En',
    wrote: 'escribió',
    original: 'Mensaje original|Mensaje reenviado|Inicio del mensaje reenviado',
  },
  fr: {
    from: 'De|Expéditeur',
    sent: 'Envoyé|Envoyé le|Date|Message du',
    to: 'À|A|Pour|Destinataire|Copie à',
    subject: 'Objet|Sujet',
    on: 'Le',
    wrote: 'a écrit',
    original:
      "Message original|Message d'origine|Message d’origine|Message transféré|Message transmis|Début du message transféré|Début du message réexpédié",
  },
  pt: {
    from: 'De',
    sent: 'Enviado|Enviada|Enviado em|Enviada em|Data',
    to: 'Para',
    subject: 'Assunto',
    on: 'Em|No|Na|Às',
    wrote: 'escreveu',
    original:
      'Mensagem original|Mensagem encaminhada|Mensagem reencaminhada|Início da mensagem encaminhada|Início da mensagem reencaminhada',
  },
  de: {
    from: 'Von',
    sent: 'Gesendet|Datum',
    to: 'An|Kopie|Kopie \\(CC\\)',
    subject: 'Betreff',
    on: 'Am',
    wrote: 'schrieb',
    original:
      'Original-Nachricht|Originalnachricht|Ursprüngliche Nachricht|Weitergeleitete Nachricht|Anfang der weitergeleiteten Nachricht|Anfang der weitergeleiteten E-Mail',
  },
  it: {
    from: 'Da|Mittente',
    sent: 'Inviato|Data',
    to: 'A',
    subject: 'Oggetto',
    on: 'Il|In data',
    wrote: 'ha scritto',
    original:
      'Messaggio originale|Messaggio inoltrato|Messaggio Inoltrato|Inizio messaggio inoltrato|Inizia il messaggio inoltrato',
  },
  pl: {
    from: 'Od|Nadawca',
    sent: 'Wysłano|Wysłane|Data',
    to: 'Do|Adresat|Kopia|DW|Dw',
    subject: 'Temat',
    on: 'Dnia|W dniu',
    wrote: 'napisał|napisała|pisze',
    original:
      'Treść oryginalnej wiadomości|Oryginalna wiadomość|Wiadomość oryginalna|Treść przekazanej wiadomości|Przekazana wiadomość|Początek przekazywanej wiadomości',
  },
  tr: {
    from: 'Kimden|Gönderen',
    sent: 'Gönderildi|Gönderme Zamanı|Tarih',
    to: 'Kime|Alıcı|Bilgi',
    subject: 'Konu',
    wrote: 'yazdı',
    original:
      'Özgün İleti|Özgün ileti|Orijinal Mesaj|Orijinal mesaj|İletilen İleti|İletilen ileti|İletilmiş ileti|İletilmiş Mesaj|İletilen Mesaj|İleti başlangıcı',
  },
  hi: {
    from: 'प्रेषक|से|द्वारा',
    sent: 'भेजा गया|भेजा|प्रेषित|दिनांक|तारीख',
    to: 'प्रति|को|प्राप्तकर्ता',
    subject: 'विषय',
    wrote: 'ने लिखा|लिखा',
    original: 'मूल संदेश|अग्रेषित संदेश',
  },
  pa: {
    from: 'ਵੱਲੋਂ|ਤੋਂ|ਪ੍ਰੇਸ਼ਕ',
    sent: 'ਭੇਜਿਆ|ਭੇਜਿਆ ਗਿਆ|ਮਿਤੀ',
    to: 'ਵੱਲ|ਨੂੰ|ਪ੍ਰਾਪਤਕਰਤਾ',
    subject: 'ਵਿਸ਼ਾ',
    wrote: 'ਨੇ ਲਿਖਿਆ|ਲਿਖਿਆ',
    original: 'ਅਸਲ ਸੁਨੇਹਾ|ਮੂਲ ਸੁਨੇਹਾ|ਅੱਗੇ ਭੇਜਿਆ ਸੁਨੇਹਾ',
  },
  ur: {
    from: 'منجانب|از|بھیجنے والا',
    sent: 'بھیجا گیا|بھیجا|ارسال کردہ|تاریخ',
    to: 'بنام|کو|وصول کنندہ',
    subject: 'موضوع|مضمون',
    wrote: 'نے لکھا|لکھا|نے تحریر کیا',
    original: 'اصل پیغام|فارورڈ کردہ پیغام',
  },
  ta: {
    from: 'அனுப்புநர்|அனுப்பியவர்|இருந்து',
    sent: 'அனுப்பப்பட்டது|அனுப்பியது|தேதி',
    to: 'பெறுநர்|க்கு',
    subject: 'பொருள்|தலைப்பு',
    wrote: 'எழுதியது|எழுதினார்',
    original: 'அசல் செய்தி|மூலச் செய்தி|முன்னனுப்பிய செய்தி',
  },
  si: {
    from: 'වෙතින්|යවන්නා|සිට',
    sent: 'යැවූ|යවන ලදී|යැව්වේ|දිනය',
    to: 'වෙත|ලබන්නා',
    subject: 'මාතෘකාව|විෂය|විෂයය',
    wrote: 'ලිව්වා|ලියා ඇත|ලිව්වේය',
    original: 'මුල් පණිවිඩය|යොමු කළ පණිවිඩය',
  },
  bn: {
    from: 'থেকে|প্রেরক',
    sent: 'পাঠানো হয়েছে|প্রেরিত|তারিখ',
    to: 'প্রতি|প্রাপক',
    subject: 'বিষয়',
    wrote: 'লিখেছেন|লিখেছে',
    original: 'মূল বার্তা|ফরোয়ার্ড করা বার্তা',
  },
  tl: {
    from: 'Mula kay|Mula sa|Mula',
    sent: 'Ipinadala|Petsa',
    to: 'Para kay|Para sa|Para',
    subject: 'Paksa',
    on: 'Noong',
    wrote: 'sumulat si|isinulat ni|nagsulat si',
    original: 'Orihinal na Mensahe|Orihinal na mensahe|Ipinasang mensahe',
  },
  vi: {
    from: 'Từ|Người gửi',
    sent: 'Đã gửi|Đã Gửi|Ngày gửi|Gửi|Ngày',
    to: 'Đến|Tới|Người nhận',
    subject: 'Chủ đề|Tiêu đề',
    on: 'Vào',
    wrote: 'đã viết',
    original: 'Thư gốc|Tin nhắn gốc|Tin nhắn đã được chuyển tiếp|Thư được chuyển tiếp',
  },
  zh: {
    from: '发件人|發件人|寄件者|寄件人',
    sent: '发送时间|发送日期|寄件日期|傳送時間|日期|时间',
    to: '收件人|收件者|抄送',
    subject: '主题|主題|主旨',
    on: '在|于',
    wrote: '写道|寫道',
    original: '原始邮件|原始消息|原始郵件|邮件原件|转发的消息|转发邮件|轉寄郵件',
  },
  ja: {
    from: '差出人|送信者|送信元',
    sent: '送信日時|送信日|日時|日付',
    to: '宛先|送信先|受信者',
    subject: '件名',
    wrote: 'のメール|は書きました|が書きました',
    original: '元のメッセージ|元のメール|転送されたメッセージ|メッセージを転送|転送メッセージ',
  },
  ko: {
    from: '보낸 사람|보낸사람|보낸 이',
    sent: '보낸 날짜|보낸날짜|보낸 시간|날짜',
    to: '받는 사람|받는사람|받는 이',
    subject: '제목',
    wrote: '작성|쓴 글',
    original: '원본 메시지|원본 메일|전달된 메시지|전달된 메일',
  },
  ar: {
    from: 'من|مِن|المرسل',
    sent: 'تم الإرسال|تاريخ الإرسال|أُرسلت|التاريخ',
    to: 'إلى|الى|المستلم',
    subject: 'الموضوع',
    on: 'في|على|بتاريخ',
    wrote: 'كتب|كتبت|تمت كتابة ما يلي بواسطة',
    original: 'الرسالة الأصلية|الرسالة الأصليَّة|رسالة أصلية|رسالة ممرّرة|رسالة معاد توجيهها',
  },
  fa: {
    from: 'از|فرستنده',
    sent: 'ارسال شده|ارسال‌شده|ارسال|تاریخ',
    to: 'به|گیرنده',
    subject: 'موضوع',
    on: 'در',
    wrote: 'نوشت|نوشته است',
    original: 'پیام اصلی|پیام هدایت‌شده|پیام ارسال شده',
  },
  ml: {
    from: 'പ്രേഷകൻ|അയച്ചയാൾ|അയച്ചത്',
    sent: 'അയച്ച തീയതി|അയച്ച സമയം|തീയതി',
    to: 'സ്വീകർത്താവ്|ലേക്ക്',
    subject: 'വിഷയം',
    wrote: 'എഴുതി',
    original: 'യഥാർത്ഥ സന്ദേശം|മൂല സന്ദേശം|കൈമാറിയ സന്ദേശം',
  },

  cs: {
    from: 'Od',
    sent: 'Odesláno|Datum',
    to: 'Komu|Pro|Kopie',
    subject: 'Předmět',
    on: 'Dne',
    wrote: 'napsal|napsala',
    original: 'Původní zpráva|Původní e-mail|Přeposlaná zpráva',
  },
  da: {
    from: 'Fra',
    sent: 'Sendt|Dato',
    to: 'Til',
    subject: 'Emne',
    on: 'Den',
    wrote: 'skrev',
    original: 'Oprindelig meddelelse|Original meddelelse|Videresendt meddelelse',
  },
  fi: {
    from: 'Lähettäjä',
    sent: 'Lähetetty|Päivämäärä|Päiväys',
    to: 'Vastaanottaja|Kopio',
    subject: 'Aihe',
    wrote: 'kirjoitti',
    original: 'Alkuperäinen viesti|Välitetty viesti',
  },
  hu: {
    from: 'Feladó',
    sent: 'Elküldve|Küldve|Dátum',
    to: 'Címzett',
    subject: 'Tárgy',
    wrote: 'írta|ezt írta',
    original: 'Eredeti üzenet|Továbbított üzenet',
  },
  nb: {
    from: 'Fra',
    sent: 'Sendt|Dato',
    to: 'Til|Kopi',
    subject: 'Emne',
    on: 'Den|På',
    wrote: 'skrev',
    original: 'Opprinnelig melding|Videresendt melding',
  },
  nl: {
    from: 'Van',
    sent: 'Verzonden|Datum',
    to: 'Aan',
    subject: 'Onderwerp',
    on: 'Op',
    wrote: 'schreef|geschreven',
    original: 'Oorspronkelijk bericht|Origineel bericht|Doorgestuurd bericht',
  },
  ro: {
    from: 'De la|De',
    sent: 'Trimis|Data',
    to: 'Către|Catre',
    subject: 'Subiect',
    on: 'În|Pe',
    wrote: 'a scris',
    original: 'Mesaj original|Mesaj redirecționat',
  },
  ru: {
    from: 'От|От кого',
    sent: 'Отправлено|Дата',
    to: 'Кому|Копия',
    subject: 'Тема',
    wrote: 'написал|написала|пишет',
    original: 'Исходное сообщение|Пересылаемое сообщение|Пересланное сообщение',
  },
  sv: {
    from: 'Från',
    sent: 'Skickat|Datum',
    to: 'Till|Kopia',
    subject: 'Ämne',
    on: 'Den',
    wrote: 'skrev',
    original: 'Ursprungligt meddelande|Originalmeddelande|Vidarebefordrat meddelande',
  },
  uk: {
    from: 'Від|Від кого',
    sent: 'Надіслано|Дата',
    to: 'Кому|Копія',
    subject: 'Тема',
    wrote: 'написав|написала|пише',
    original: 'Вихідне повідомлення|Переслане повідомлення',
  },
}; // biome-ignore format: a table

/** The longest first, so that "Mula kay" is found before "Mula". */
function anyOf(...kinds: (keyof HeadWords)[]): string {
  const words = Object.values(headWords).flatMap((words) =>
    kinds.flatMap((kind) => words[kind]?.split('|') ?? []),
  );
  return [...new Set(words)].toSorted((one, other) => other.length - one.length).join('|');
}

/** Some programs set the words in bold, which their plain text shows with stars. */
const labels = (...kinds: (keyof HeadWords)[]) => `(?:${anyOf(...kinds)})\\*?\\s?[:：]`;
const LABEL = new RegExp(`^\\*?${labels('from', 'sent', 'to', 'subject')}`);
const lineOf = (kind: keyof HeadWords) => new RegExp(`(?:^|\\s)\\*?${labels(kind)}`);
const FROM = lineOf('from');
const KINDS = [FROM, lineOf('sent'), lineOf('to'), lineOf('subject')];
/** Yahoo goes on with the sender in the same line. */
const ORIGINAL = new RegExp(
  `^\\*?[-–—_]{2,}\\s*(?:${anyOf('original')})\\s*[-–—_]*(?:\\*?$|\\s*${labels('from')})`,
  'iu',
);
const FORWARDED = new RegExp(`^(?:${anyOf('original')})\\s?[:：]$`);
/** "Importance: High" and the like, which stand among the four. */
const OTHER_LABEL = /^\*?[\p{L}\p{M} -]{1,25}\*?\s?[:：]/u;
const WROTE = new RegExp(anyOf('wrote'));
const ENDS_BARE = new RegExp(`(?:${anyOf('wrote')})$`);
const ON = new RegExp(`^(?:(?:${anyOf('on')})(?!\\p{L})|[在于]|\\p{Nd})`, 'u');

const DATE = /(?<!\p{Nd})\p{Nd}{4}(?!\p{Nd})|\p{Nd}{1,2}[./-]\s?\p{Nd}{1,2}[./-]\s?\p{Nd}{2}/u;
const ADDRESS = /<[^<>\s]+@[^<>\s]+>|^-{2,}.*@/;
/** "2024年1月3日(水) 12:00 Ann <ann@mail.example>:" has no word for it. */
const NAMELESS = /\p{Nd}[:.]\p{Nd}{2}.*<[^<>\s]+@[^<>\s]+>\s?[:：]$/u;
const LINE_LIKE = /^[-–—_]{5,}$/;

const LONGEST_HEAD = 400;
const MOST_WROTE_LINES = 3;
/** In the head of an e-mail that came as a part of another one: its words are no earlier message. Nobody sees it. */
export const ATTACHED_MARK = '\u2063';
/** Many recipients take some. */
const MOST_HEADER_LINES = 25;

export type QuoteHead = {
  /** In lines. */
  length: number;
  /** Nobody writes so by hand: what follows is an earlier message even where nothing else marks it. */
  certain: boolean;
};

/** The head that begins at this place. `lines`: without the white space around them. */
export function quoteHeadAt(lines: readonly string[], at: number): QuoteHead | undefined {
  const line = lines[at] ?? '';
  if (line === '' || line.length > LONGEST_HEAD) return undefined;
  if (ORIGINAL.test(line)) return { length: 1, certain: true };
  if (FORWARDED.test(line)) return { length: 1, certain: false };
  const above = LINE_LIKE.test(line) ? (lines[at + 1] === '' ? 2 : 1) : 0;
  const end = headerEnd(lines, at + above);
  if (end > 0) return { length: end - at, certain: true };
  return wroteAt(lines, at);
}

/**
 * Sender, date, recipient and subject, in lines that begin with their words. Customers write some of them, never all. Answers
 * where such a header ends, or 0.
 */
function headerEnd(lines: readonly string[], start: number): number {
  if (!LABEL.test(lines[start] ?? '')) return 0;
  let missing = KINDS;
  let isOpen = false;
  let end = 0;
  for (let at = start; at < start + MOST_HEADER_LINES; at += 1) {
    const line = (lines[at] ?? '').slice(0, LONGEST_HEAD);
    // Some programs leave every other line empty.
    if (line === '' && missing.length > 0 && lines[at - 1]) continue;
    if (line.includes(ATTACHED_MARK)) return 0;
    if (LABEL.test(line)) {
      // Another header.
      if (!missing.includes(FROM) && FROM.test(line)) break;
      missing = missing.filter((kind) => !kind.test(line));
    } else if (line === '' || !(isOpen || line.startsWith('<') || OTHER_LABEL.test(line))) break;
    // What a word stands for may be in the next cell of a table, and addresses take several lines.
    isOpen = /[@;,]|[:：]\*?$/.test(line);
    end = at + 1;
  }
  return missing.length === 0 ? end : 0;
}

/** "On 3 June 2024, Ann wrote:", which programs break into up to three lines. */
function wroteAt(lines: readonly string[], start: number): QuoteHead | undefined {
  let text = '';
  for (let length = 1; length <= MOST_WROTE_LINES; length += 1) {
    const line = lines[start + length - 1] ?? '';
    // Or a line of the customer's would go with the head below it.
    if (line === '' || (length > 1 && ON.test(line) && DATE.test(line))) return undefined;
    // Some break it within the address.
    text = `${text} ${line}`.trim().replace(/<\s+/, '<').replace(/\s+>/, '>');
    if (text.length > LONGEST_HEAD || (length > 1 && !/[\p{Nd}<"]/u.test(lines[start] ?? '')))
      return undefined;
    // Zoho writes dashes around it, and some forget the colon.
    const isEnded = /[:：]$|\s-{2,}$/.test(line);
    if (!isEnded && !(ENDS_BARE.test(text) && ADDRESS.test(text) && DATE.test(text))) continue;
    if (NAMELESS.test(text)) return { length, certain: true };
    if (!WROTE.test(text)) return undefined;
    const begins = ON.test(text);
    const hasDate = DATE.test(text);
    const hasAddress = ADDRESS.test(text);
    if (!begins && !hasDate && !hasAddress) return undefined;
    return { length, certain: hasAddress || (begins && hasDate) };
  }
  return undefined;
}
