import { inEnglish } from '../words.ts';

/** The maker's other apps, whose problem reports and messages arrive as tickets. */
export const reportProducts = {
  quillmoor: inEnglish('Quillmoor'),
  halvobookkeeping: inEnglish('Halvo Bookkeeping'),
} as const;
export type ReportProduct = keyof typeof reportProducts;
