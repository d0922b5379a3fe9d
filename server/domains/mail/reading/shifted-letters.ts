/**
 * Korean and Chinese as programs sent it when mail servers took ASCII alone: between two marks, each letter is two ASCII
 * ones. The library for e-mails leaves such texts as they are.
 */
const CHARSETS = {
  // oxlint-disable-next-line no-control-regex -- they are its marks
  'iso-2022-kr': { marked: /\x0E([^\x0F\n]*)\x0F?/g, decoder: new TextDecoder('euc-kr') },
  'hz-gb-2312': { marked: /~\{((?:[!-w][!-~])*)(?:~\}|(?=\r?\n|$))/g, decoder: new TextDecoder('gbk') },
} as const;

type Charset = keyof typeof CHARSETS;
const names = Object.keys(CHARSETS) as Charset[];

export const shiftedCharset = (name: string): Charset | undefined =>
  names.find((one) => one === name.toLowerCase());

/** The one that a part of the e-mail says it has. */
export const shiftedCharsetIn = (source: Buffer): Charset | undefined =>
  names.find((name) =>
    [name, name.toUpperCase()].some(
      (one) => source.includes(`charset=${one}`) || source.includes(`charset="${one}`),
    ),
  );

export function decodeShifted(text: string, charset: Charset): string {
  const { marked, decoder } = CHARSETS[charset];
  const decoded = text.replace(marked, (_, letters: string) =>
    decoder.decode(Uint8Array.from(letters, (letter) => letter.charCodeAt(0) | 0x80)),
  );
  return charset === 'iso-2022-kr' ? decoded.replaceAll('\x1B$)C', '') : decoded.replaceAll('~~', '~');
}
