import { inEnglish } from '../words.ts';

/** The maker's other apps, whose problem reports and messages arrive as tickets. */
export const reportProducts = {
  quillmoor: inEnglish('Quillmoor'),
  halvobookkeeping: inEnglish('Halvo Bookkeeping'),
} as const;
export type ReportProduct = keyof typeof reportProducts;

export const reportKinds = ['bug', 'question', 'billing', 'account', 'feedback'] as const;

const QUILLMOOR_AREAS = [
  'trips',
  'expenses',
  'receipts',
  'bank',
  'reports',
  'household',
  'billing',
  'account',
  'other',
] as const;

/** What a report can be about, in either app. */
export const reportAreas = [
  ...QUILLMOOR_AREAS,
  'banking',
  'sales',
  'payroll',
  'taxes',
  'mileage',
  'import',
] as const;
