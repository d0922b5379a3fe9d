/*
 * Holds ready-made vocabularies for dictation, grouped by trade. Each pack has a stable key, a
 * label marked for translation and one flat list of entries, which spreads the results of a small
 * helper between entries written out by hand. The entries themselves are plain strings that are
 * not marked for translation. Everything is built once, when the module loads, and the type of
 * valid keys is derived from the list, so the two cannot drift apart.
 */
import { wordKey } from '../words.ts';

/**
 * An entry has a spoken form only where the spelling does not show how it is said, as "P0420" is
 * said "P zero four twenty"; otherwise that is null.
 */
type PackWord = { text: string; soundsLike: string | null };

/**
 * Shorthand for entries without a spoken form: words('DTC', 'ECU') gives two, each with null. An
 * entry that needs one is written out as an object instead.
 */
const words = (...texts: string[]): PackWord[] => texts.map((text) => ({ text, soundsLike: null }));

/** Starter lists of words that dictation would otherwise miss, one for each trade. */
export const WORD_PACKS = [
  {
    key: 'auto_repair',
    name: wordKey('Auto repair'),
    words: [
      { text: 'OBD-II', soundsLike: 'OBD two' },
      { text: 'P0300', soundsLike: 'P zero three hundred' },
      { text: 'P0420', soundsLike: 'P zero four twenty' },
      { text: 'P0171', soundsLike: 'P zero one seventy one' },
      ...words('DTC', 'ECU', 'ABS', 'TPMS', 'EVAP', 'EGR valve', 'PCV valve', 'MAF sensor'),
      ...words('O2 sensor', 'CV axle', 'CV boot', 'control arm', 'ball joint', 'tie rod', 'sway bar'),
      ...words(
        'strut mount',
        'wheel hub',
        'caliper',
        'rotor',
        'serpentine belt',
        'timing chain',
        'tensioner',
      ),
      ...words('catalytic converter', 'camshaft', 'crankshaft', 'head gasket', 'intake manifold'),
      ...words('throttle body', 'alternator', 'solenoid', 'transaxle', 'differential', 'turbocharger'),
      ...words('EcoBoost', 'Hemi', 'Duramax', 'Power Stroke', 'Cummins', 'VTEC', 'Skyactiv'),
      ...words('ACDelco', 'Bosch', 'Brembo', 'Denso', 'Moog', 'Motorcraft', 'NGK'),
    ],
  },
  {
    key: 'tax_accounting',
    name: wordKey('Tax and accounting'),
    words: [
      ...words('W-2', 'W-4', 'W-9', '1098', '1099-NEC', '1099-MISC', '1099-K', 'Form 940', 'Form 941'),
      ...words('Form 1040', 'Form 1065', 'Form 1120-S', 'Schedule C', 'Schedule K-1'),
      ...words('T1', 'T2', 'T4', 'T4A', 'T5', 'T2125'),
      ...words('GST', 'HST', 'RRSP', 'RESP', 'TFSA', 'FHSA', '401(k)', 'Roth IRA', 'SEP IRA', 'HSA'),
      ...words('IRS', 'CRA', 'Revenu Québec', 'FinCEN'),
      ...words('EIN', 'ITIN', 'accrual', 'accounts payable', 'accounts receivable', 'amortization'),
      ...words('depreciation', 'reconciliation', 'chart of accounts', 'trial balance'),
      ...words('QuickBooks', 'Xero', 'FreshBooks', 'TurboTax', 'Sage'),
    ],
  },
  {
    key: 'dealership',
    name: wordKey('Dealership'),
    words: [
      ...words('VIN', 'Carfax', 'AutoCheck', 'odometer', 'salvage title'),
      ...words('APR', 'MSRP', 'GAP insurance', 'F&I', 'trade-in', 'lien', 'lienholder', 'lease buyout'),
      ...words(
        'residual value',
        'money factor',
        'down payment',
        'bill of sale',
        'certified pre-owned',
        'CPO',
      ),
      ...words('doc fee', 'extended warranty', 'pre-approval', 'DMV', 'Monroney sticker'),
      ...words('AWD', 'FWD', 'RWD', '4x4', 'PHEV', 'EV'),
      ...words('Accord', 'Altima', 'Camry', 'Civic', 'Corolla', 'CR-V', 'Elantra', 'F-150', 'Outback'),
      ...words('RAV4', 'Sierra', 'Silverado', 'Sportage', 'Tacoma', 'Tiguan', 'Tucson', 'Wrangler'),
    ],
  },
] as const;
/**
 * The union of the keys above. It relies on "as const" there: without it, each key would widen to
 * string and any text would pass.
 */
export type WordPack = (typeof WORD_PACKS)[number]['key'];
