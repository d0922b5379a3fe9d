/** A visitor who says hello or thank you, and nothing else, needs neither the AI engine nor a person. */
import { normaliseReplyText } from '#shared/vocabulary/quick-replies.ts';

/** In all languages of the app: what they say, and the answer. */
const SMALL_TALK: readonly [said: string, answer: string][] = [
  [
    'hi, hi there, hello, hello there, hey, good morning, good afternoon, good evening',
    'Hello! How can I help?',
  ],
  ['thanks, thank you, thanks a lot, thank you very much, ok thanks, okay thank you', 'You’re welcome!'],
  ['hola, buenas, buenos días, buenas tardes, buenas noches', '¡Hola! ¿En qué puedo ayudarle?'],
  ['gracias, muchas gracias', '¡De nada!'],
  ['bonjour, bonsoir, salut', 'Bonjour ! Comment puis-je vous aider ?'],
  ['merci, merci beaucoup', 'Je vous en prie !'],
  ['olá, oi, bom dia, boa tarde, boa noite', 'Olá! Como posso ajudar?'],
  ['obrigado, obrigada, muito obrigado, muito obrigada', 'De nada!'],
  ['hallo, guten tag, guten morgen, guten abend, moin, grüß gott, servus', 'Hallo! Wie kann ich helfen?'],
  ['danke, vielen dank, danke schön, dankeschön', 'Gern geschehen!'],
  ['ciao, salve, buongiorno, buonasera', 'Buongiorno! Come posso aiutare?'],
  ['grazie, grazie mille', 'Prego!'],
  ['cześć, dzień dobry, dobry wieczór, witam', 'Dzień dobry! W czym mogę pomóc?'],
  ['dziękuję, dziękuję bardzo, dzięki', 'Nie ma za co!'],
  ['merhaba, selam, günaydın, iyi günler, iyi akşamlar', 'Merhaba! Nasıl yardımcı olabilirim?'],
  ['teşekkürler, teşekkür ederim, sağ olun', 'Rica ederim!'],
  ['नमस्ते, नमस्कार, हैलो', 'नमस्ते! मैं आपकी क्या मदद कर सकता हूँ?'],
  ['धन्यवाद, बहुत धन्यवाद, शुक्रिया', 'आपका स्वागत है!'],
  ['ਸਤ ਸ੍ਰੀ ਅਕਾਲ, ਹੈਲੋ', 'ਸਤ ਸ੍ਰੀ ਅਕਾਲ! ਮੈਂ ਤੁਹਾਡੀ ਕੀ ਮਦਦ ਕਰ ਸਕਦਾ ਹਾਂ?'],
  ['ਧੰਨਵਾਦ, ਬਹੁਤ ਧੰਨਵਾਦ', 'ਜੀ ਆਇਆਂ ਨੂੰ!'],
  ['السلام علیکم, ہیلو, آداب', 'وعلیکم السلام! میں آپ کی کیا مدد کر سکتا ہوں؟'],
  ['شکریہ, بہت شکریہ', 'خوش آمدید!'],
  ['வணக்கம், ஹலோ', 'வணக்கம்! நான் எப்படி உதவலாம்?'],
  ['நன்றி, மிக்க நன்றி', 'மகிழ்ச்சி!'],
  ['ආයුබෝවන්, හෙලෝ', 'ආයුබෝවන්! මට උදව් කළ හැක්කේ කෙසේද?'],
  ['ස්තුතියි, බොහොම ස්තුතියි', 'සතුටුයි!'],
  ['নমস্কার, হ্যালো, আসসালামু আলাইকুম', 'হ্যালো! আমি কীভাবে সাহায্য করতে পারি?'],
  ['ধন্যবাদ, অনেক ধন্যবাদ', 'আপনাকে স্বাগতম!'],
  ['kumusta, kamusta, magandang araw, magandang umaga', 'Kumusta! Paano ako makakatulong?'],
  ['salamat, salamat po, maraming salamat', 'Walang anuman!'],
  ['xin chào, chào, chào bạn', 'Xin chào! Tôi có thể giúp gì?'],
  ['cảm ơn, cảm ơn bạn, cảm ơn nhiều', 'Không có gì!'],
  ['你好, 您好, 早上好', '您好！有什么可以帮您？'],
  ['谢谢, 谢谢你, 谢谢您, 多谢', '不客气！'],
  ['こんにちは, おはようございます, こんばんは', 'こんにちは！どのようなご用件でしょうか？'],
  ['ありがとう, ありがとうございます', 'どういたしまして！'],
  ['안녕하세요, 안녕', '안녕하세요! 무엇을 도와드릴까요?'],
  ['감사합니다, 고맙습니다', '천만에요!'],
  ['مرحبا, أهلا, السلام عليكم, صباح الخير, مساء الخير', 'مرحبًا! كيف يمكنني مساعدتك؟'],
  ['شكرا, شكرا لك, شكرا جزيلا', 'على الرحب والسعة!'],
  ['سلام, درود, وقت بخیر', 'سلام! چطور می‌توانم کمک کنم؟'],
  ['ممنون, متشکرم, مرسی', 'خواهش می‌کنم!'],
  ['നമസ്കാരം, ഹലോ', 'നമസ്കാരം! എനിക്ക് എങ്ങനെ സഹായിക്കാനാകും?'],
  ['നന്ദി, വളരെ നന്ദി', 'സ്വാഗതം!'],
];

/**
 * Built once, when the module loads. A row is split at its plain commas, so a phrase cannot
 * contain one itself, and a comma of another script would not separate two. “hi, hi there” gives
 * “hi” and “ hi there”: the blank that stays in front is left to normaliseReplyText, through which
 * the visitor's words go as well. Both sides have to use that same function, or phrases would no
 * longer be found. Where two phrases come out the same, the later row wins, as a Map keeps the
 * last value for a key.
 */
const answers = new Map(
  SMALL_TALK.flatMap(([said, answer]) =>
    said.split(',').map((words) => [normaliseReplyText(words), answer] as const),
  ),
);

/**
 * The message as a whole has to equal a phrase once both are normalised; nothing is searched for
 * inside of it. “thanks” gets “You’re welcome!”, while a greeting with a question after it finds
 * no key and gives undefined, which leaves the message to be answered in another way. The language
 * of the answer is that of the row in which the phrase stands, whatever language the visitor's
 * page has.
 */
export const smallTalk = (words: string): string | undefined => answers.get(normaliseReplyText(words));
