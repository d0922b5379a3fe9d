import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { translate } from '#web/foundation/words.ts';

/** `slide`: from 0. */
export const slideLabel = ({ count: total }: Pick<PdfPages, 'count'>, slide: number): string =>
  translate('Slide {n} of {total}', { n: slide + 1, total });
