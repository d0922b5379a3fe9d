const FIRST_LETTER = /\p{L}/u;
const FROM_THE_RIGHT =
  /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Thaana}\p{Script=Syriac}\p{Script=Nko}]/u;

/** A text runs as its own letters do, whatever the page around it. */
export function directionOf(text: string): 'ltr' | 'rtl' {
  const [letter = ''] = FIRST_LETTER.exec(text) ?? [];
  return FROM_THE_RIGHT.test(letter) ? 'rtl' : 'ltr';
}
