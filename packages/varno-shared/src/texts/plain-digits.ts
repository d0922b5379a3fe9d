/** The numbers in a text in the digits 0 to 9. Each script has its own side by side, from its zero on. */
export const inPlainDigits = (text: string): string =>
  text.replaceAll(/(?!\d)\p{Nd}/gu, (letter) => {
    // Those that are only drawn otherwise, such as wide ones.
    const digit = letter.normalize('NFKC');
    const code = digit.codePointAt(0) ?? 0;
    const isDigit = (place: number) => /\p{Nd}/u.test(String.fromCodePoint(place));
    return /\d/.test(digit)
      ? digit
      : String([1, 2, 3, 4, 5, 6, 7, 8, 9].findLast((value) => isDigit(code - value)) ?? 0);
  });
