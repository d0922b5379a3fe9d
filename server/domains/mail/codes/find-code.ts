/**
 * Finds the one-time code in an e-mail that brings one: a number with a word for "code" close by. Order numbers, phone
 * numbers and the codes of coupons and postal addresses look much the same.
 */
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';

type FoundCode = { code: string; validMs: number };

const USUAL_MINUTES = 15;
const LONGEST_MINUTES = 24 * 60;

/** Codes stand at the top. */
const LONGEST_TEXT = 20_000;
/** In characters, from the word to the code behind it; before it there is less between them. */
const FARTHEST = 160;
const NEAR = 24;

/** In every language of the app. Some languages write it at the end of a longer word. */
const CODE_WORDS = alternatives(
  String.raw`(?:code|codes|kode|código|codigo|codice|kodigo)(?!\p{L})`,
  String.raw`(?<!\p{L})(?:otp|tan|kod|kodu|kodunuz|kodem|şifre|şifreniz|mã)(?!\p{L})`,
  'one-time (?:password|pin)(?!\\p{L})|einmal(?:passwort|kennwort)|验证码|驗證碼|校验码|动态码|代码|口令|コード|認証番号|確認番号|코드|인증번호|رمز|كود|کد|کوڈ',
  'कोड|ओटीपी|কোড|ওটিপি|ਕੋਡ|குறியீ|കോഡ|කේත',
);

/** What other codes are called: right before or right behind that word. */
const OTHER_CODES =
  'promo\\w*|promotion\\w*|discount|coupon|voucher|gift|referral|postal|post|zip|area|country|dialling|bar|qr|source|dress|' +
  'sort|tax|tracking|booking|reservation|order|product|item|customer|client|pick-?up|collection|gate|door|alarm|error|fault|' +
  'status|fehler|erreur|errore|erro|błędu|hata|lỗi|错误|エラー|오류|خطأ|خطا|त्रुटि|descuento|promocional|barras|pedido|desconto|remise|réduction|' +
  'fiscale|sconto|promozionale|postale|rabatt|gutschein|aktions|rabatow\\p{L}*|pocztow\\p{L}*|indirim|posta|giảm giá|đơn hàng|' +
  'bưu|优惠|折扣|邮政|クーポン|割引|郵便|할인|쿠폰|우편|خصم|بريدي|تخفیف|پستی|رعایتی|छूट|पिन|ছাড়|पोस्टल';
const OTHER_BEFORE = new RegExp(`(?:${OTHER_CODES})[\\s-]*$`, 'iu');
const OTHER_AFTER = new RegExp(`^[\\s-]*(?:d(?:[aeio]s? |['’]))?(?:${OTHER_CODES})(?!\\p{L})`, 'iu');

/** What other numbers are called, right before them. */
const OTHER_NUMBER_BEFORE = new RegExp(
  String.raw`(?:[#№$€£¥₹+]|(?<!\p{L})(?:order|invoice|ticket|case|ref|reference|account|customer|phone|tel|telephone|mobile|` +
    'call|fax|box|bestell\\p{L}*|rechnung\\p{L}*|telefon\\p{L}*|kunden\\p{L}*|pedido|factura|commande|facture|ordine|fattura|' +
    'teléfono|téléphone|telefono|telefone|zamówieni\\p{L}*|faktur\\p{L}*|sipariş|fatura)|đơn hàng|订单|電話|电话|注文|주문|전화|' +
    String.raw`طلب|هاتف|سفارش|تلفن)[\s.:#№°-]*(?:(?:number|num|no|nr|numéro|número|numero|numer|号|番号|번호|رقم)[\s.:#№°-]*)?$`,
  'iu',
);

/**
 * Somebody is signing in or has to show who they are, which stands right beside the word. People also write to each other
 * about the code of a door.
 */
const PURPOSE = new RegExp(
  'verif|confirm|log.?in|sign.?in|authenti|security|one.?time|single.?use|two.?factor|2fa|otp|bestätig|anmeld|sicherheit|' +
    'einmal|vérif|connexion|connect|sécurité|acceso|sesión|segur|conferm|accesso|sicurezza|acesso|weryfik|logowa|bezpiecz|' +
    'jednoraz|doğrula|giriş|güvenlik|xác (?:minh|nhận|thực)|đăng nhập|認証|確認|ログイン|인증|로그인|确认|验证|驗證|登录|登入|تحقق|تأكيد|دخول|' +
    'تأیید|تایید|ورود|تصدیق|لاگ ان|सत्याप|लॉग.?इन|যাচাই|লগ.?ইন|ਪੁਸ਼ਟੀ|ਤਸਦੀਕ|ਲੌਗ|സ്ഥിരീകര|ലോഗിൻ|සත්‍යාප|තහවුරු|පිවිසු|சரிபார்|உள்நுழை|beripika|kumpirma',
  'iu',
);

const NUMBERS =
  /(?<![\p{Script=Latin}\d@#$€£¥₹/_.,:-])(?<!\d[ .\u00A0-])(?:[A-Z]-)?(\d{4,8}|\d{3}[ -]\d{3}|(?=[A-Z-]*\d)(?=[\d-]*[A-Z])(?:[A-Z\d]{5,8}|[A-Z\d]{4}-[A-Z\d]{4}))(?![\p{Script=Latin}\d@%/_-]|[.,:]\d|[ .\u00A0-]\d{3})/gu;
const YEAR = /^(?:19|20)\d\d$/;

const MINUTES = /(\d{1,3})[\s\u00A0-]*(?:min|dakika|phút|分|분|دق|منٹ|मिनट|মিনিট|ਮਿੰਟ|நிமிட|මිනිත්තු|മിനിറ്റ)/iu;
const HOURS =
  /(\d{1,2})[\s\u00A0-]*(?:hour|hr|stunde|std|heure|hora|ore|ora|godz|saat|giờ|小时|小時|時間|시간|ساع|گھنٹ|घंट|ঘণ্টা|ਘੰਟ|மணி|පැය|മണിക്കൂ|oras)/iu;

/** `byMachine`: nobody typed the e-mail, so a word of its purpose may stand farther off. */
export function findCode(subject: string, text: string, byMachine: boolean): FoundCode | undefined {
  const whole = `${subject}\n${text.slice(0, LONGEST_TEXT)}`;
  const words = [...whole.matchAll(CODE_WORDS)].filter(({ 0: word, index }) => {
    const [before, after] = [
      whole.slice(Math.max(0, index - 20), index),
      whole.slice(index + word.length, index + word.length + 24),
    ];
    return !OTHER_BEFORE.test(before) && !OTHER_AFTER.test(after);
  });
  const reach = byMachine ? FARTHEST : NEAR;
  const isForSigningIn = ({ 0: word, index }: RegExpExecArray) =>
    PURPOSE.test(whole.slice(Math.max(0, index - reach), index + word.length + reach));
  if (!words.some(isForSigningIn) && !(byMachine && words.length > 0 && PURPOSE.test(subject)))
    return undefined;
  let best: { code: string; distance: number } | undefined;
  for (const { 0: found, 1: code = '', index } of whole.matchAll(NUMBERS)) {
    if (OTHER_NUMBER_BEFORE.test(whole.slice(Math.max(0, index - 40), index))) continue;
    for (const { 0: word, index: place } of words) {
      const isBehind = index > place;
      const between = isBehind ? index - place - word.length : (place - index - found.length) * 3;
      // A year is in every footer, and seldom a code.
      const distance = between + (YEAR.test(code) ? 100 : 0);
      if (between >= 0 && distance <= FARTHEST && distance < (best?.distance ?? Infinity))
        best = { code, distance };
    }
  }
  return best && { code: best.code, validMs: validMinutes(whole) * MINUTE_MS };
}

function validMinutes(text: string): number {
  const minutes = Number(MINUTES.exec(text)?.[1] ?? 0) || Number(HOURS.exec(text)?.[1] ?? 0) * 60;
  return Math.min(minutes || USUAL_MINUTES, LONGEST_MINUTES);
}

function alternatives(...patterns: string[]): RegExp {
  return new RegExp(patterns.join('|'), 'giu');
}
