/** Amounts are whole numbers of a currency's smallest coin: of cents, of yen, which have none, or of the thousandth of a dinar. */

/** How many digits a currency has behind the point, as the format knows it. */
export const coinDigits = (format: Intl.NumberFormat): number =>
  format.resolvedOptions().maximumFractionDigits ?? 2;

/** `format`: one with `style: 'currency'`, and without digits of its own. */
export const moneyWith = (format: Intl.NumberFormat, minorUnits: number): string =>
  format.format(minorUnits / 10 ** coinDigits(format));
