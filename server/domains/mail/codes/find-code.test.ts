/*
 * Runs findCode on whole e-mails in many languages and checks three things: which code it finds,
 * when it must find none, and how long a code is valid. The flag for mail sent by a machine is off
 * in the first two tables and on in the rest, which loosens how near a word of the purpose must
 * stand.
 */
import { expect, test } from 'vitest';
import { findCode } from './find-code.ts';

// A code keeps its inner space, but loses a prefix like “G-”. In the first e-mail 2027 could be a
// code too: it stands 50 characters behind the word and counts as 150 for being a year, while
// 482913 stands 14 behind and wins.
test.each([
  [
    'Your verification code',
    'Enter this code to sign in:\n\n482913\n\nIt expires in 10 minutes.\n© 2027 Slate Inc.',
    '482913',
  ],
  ['482 913 is your sign-in code', '', '482 913'],
  ['Google', 'G-482913 is your Google verification code.', '482913'],
  ['Sign in', 'Your one-time code is 7F3K9A. Questions? Call 415 555 2671.', '7F3K9A'],
  ['Anmeldung', 'Ihr Bestätigungscode lautet: 5521', '5521'],
  ['Anmeldung', 'Ihr Einmalpasswort: 482913', '482913'],
  ['Connexion', 'Votre code de vérification : 551 902', '551 902'],
  ['Código de acceso', 'Tu código de verificación es 104422.', '104422'],
  ['Accesso', 'Il codice di conferma è 104422', '104422'],
  ['Acesso', 'Seu código de acesso: 104422', '104422'],
  ['Logowanie', 'Twój kod weryfikacyjny: 104422', '104422'],
  ['Giriş', 'Doğrulama kodunuz: 104422', '104422'],
  ['Đăng nhập', 'Mã xác minh của bạn là 104422', '104422'],
  ['登录', '您的验证码是104422，10分钟内有效。', '104422'],
  ['ログイン', '認証コード：104422', '104422'],
  ['로그인', '인증번호는 104422입니다', '104422'],
  ['تسجيل الدخول', 'رمز التحقق الخاص بك هو 104422', '104422'],
  ['ورود', 'کد تأیید شما: 104422', '104422'],
  ['لاگ ان', 'آپ کا تصدیقی کوڈ 104422 ہے', '104422'],
  ['लॉगिन', 'आपका सत्यापन कोड 104422 है', '104422'],
  ['লগইন', 'আপনার যাচাইকরণ কোড 104422', '104422'],
  ['ਲੌਗਇਨ', 'ਤੁਹਾਡਾ ਪੁਸ਼ਟੀਕਰਨ ਕੋਡ 104422 ਹੈ', '104422'],
  ['உள்நுழைவு', 'உங்கள் சரிபார்ப்புக் குறியீடு 104422', '104422'],
  ['ലോഗിൻ', 'നിങ്ങളുടെ സ്ഥിരീകരണ കോഡ് 104422', '104422'],
  ['පිවිසුම', 'ඔබේ සත්‍යාපන කේතය 104422', '104422'],
  ['Mag-login', 'Ang iyong code sa pag-verify ay 104422', '104422'],
])('%s: %s', (subject, text, code) => {
  expect(findCode(subject, text, false)?.code).toBe(code);
});

// Promo, area and postal codes are dropped by the word before them. The gate's code fails for want
// of a purpose: on Tuesday, “confirm” ends 31 characters before “code”, and 24 is the limit for
// typed mail.
test.each([
  ['Order 48213 has shipped', 'Confirm your order number 48213. Use promo code SAVE10 next time.'],
  ['Call me', 'Please confirm by phone: the area code is 415, the number 415 555 2671.'],
  ['Your invoice', 'Invoice no. 204881 is due. Log in to pay. Our postal code is 10115.'],
  ['The gate', 'The code of our garden gate is 4821, come in whenever you like.'],
  ['Tuesday', 'Could you confirm that you come on Tuesday? The code of the gate is 4821.'],
  ['Log in', 'Somebody signed in to your account on 12 May 2027.'],
])('no code: %s', (subject, text) => {
  expect(findCode(subject, text, false)).toBeUndefined();
});

test.each([
  ['Contact form', 'My boiler shows 1234 and then the error code 4821.'],
  ['Heizung', 'Die Anlage meldet den Fehlercode 4821. Bitte bestätigen Sie den Termin.'],
  ['Your parcel is here', 'Pickup code: 4821'],
  ['Meeting', 'Meeting ID: 821 3344 5566, code: 482913'],
])('no code, though a machine sent it: %s', (subject, text) => {
  // The wider reach does not help here: the first three lose their word to “error”, “Fehler” and
  // “Pickup”, and the meeting names no purpose at all.
  expect(findCode(subject, text, true)).toBeUndefined();
});

test('it is valid for as long as the email says', () => {
  // A code that is not found would count as 0 minutes and fail the comparison.
  const minutes = (text: string) =>
    (findCode('Sign in', `Your code is 104422. ${text}`, true)?.validMs ?? 0) / 60_000;
  // Hours are read only where no minutes are found, so 2 becomes 120; without either, the usual 15
  // hold.
  expect(['It expires in 5 minutes.', 'Valid for 2 hours.', ''].map(minutes)).toEqual([5, 120, 15]);
});
