/*
 * Holds the choices and wordings of a set-up: kinds of business to start from, the parts a person
 * can keep or leave out, and labels for what was added. It is constant data, and the union types
 * are derived from the lists, so a list and its type cannot drift apart. The labels are in turn
 * checked against the kinds they describe.
 */
import { inEnglish, wordKey } from '../words.ts';

/** Kinds of business that a set-up can start from. Name and description go into the person's own text. */
export const INDUSTRIES = [
  {
    key: 'bookkeeping',
    name: inEnglish('Bookkeeping and tax'),
    about: inEnglish(
      'We keep the books for small businesses and prepare their tax returns. Clients send receipts and bank statements; we categorize, reconcile and file.',
    ),
  },
  {
    key: 'trades',
    name: inEnglish('Trades and contractors'),
    about: inEnglish(
      'We are a small crew doing repairs and installs for homeowners. We quote the job, book the crew, order materials and invoice when the work is done.',
    ),
  },
  {
    key: 'auto',
    name: inEnglish('Auto repair and detailing'),
    about: inEnglish(
      'We repair cars and do detailing at our shop. Customers book a visit, we check the car, get approval for the work and take payment at pickup.',
    ),
  },
  {
    key: 'cleaning',
    name: inEnglish('Cleaning service'),
    about: inEnglish(
      'We clean homes and small vavados on recurring schedules. We book visits, assign cleaners, keep access notes and bill each month.',
    ),
  },
  {
    key: 'salon',
    name: inEnglish('Salon and spa'),
    about: inEnglish(
      'We run a salon and spa with several stylists and therapists. Clients book appointments, we keep their preferences, sell packages and products, and send reminders.',
    ),
  },
  {
    key: 'real_estate',
    name: inEnglish('Real estate'),
    about: inEnglish(
      'We help people buy and sell homes. We track each listing and buyer, schedule showings, collect documents and follow up until closing.',
    ),
  },
  {
    key: 'agency',
    name: inEnglish('Agency and consulting'),
    about: inEnglish(
      'We are a small consulting firm doing projects for clients. We win work with proposals, plan projects in milestones, track time and invoice on schedule.',
    ),
  },
  {
    key: 'clinic',
    name: inEnglish('Clinic and wellness'),
    about: inEnglish(
      'We run a wellness clinic with a few practitioners. Clients book visits, fill in intake forms, get follow-up reminders and pay at the visit or by invoice.',
    ),
  },
  {
    key: 'retail',
    name: inEnglish('Retail and e-commerce'),
    about: inEnglish(
      'We sell products from a store and online. We track orders, stock levels and returns, answer customer questions and follow up after each sale.',
    ),
  },
  {
    key: 'it_services',
    name: inEnglish('IT and managed services'),
    about: inEnglish(
      'We look after computers and networks for small businesses. Clients report problems, we track each ticket, do monthly maintenance visits and bill a monthly plan.',
    ),
  },
] as const;
/**
 * A union of the literal keys, which `as const` above keeps from widening to `string`. It rejects
 * a misspelt key in the order below, but does not ask for completeness: `salon`, `real_estate`,
 * `agency` and `clinic` are left out there, and so would be a newly added kind.
 */
export type Industry = (typeof INDUSTRIES)[number]['key'];

/** The kinds of business that the form offers first; the others follow in their own order. */
export const INDUSTRY_ORDER: readonly Industry[] = [
  'it_services',
  'retail',
  'auto',
  'trades',
  'cleaning',
  'bookkeeping',
];

/** The parts of a set-up whose items the person keeps or leaves out. */
export const SETUP_PARTS = ['varnoCategories', 'varnoRules', 'savedReplies', 'varno'] as const;
/**
 * Not interchangeable with `SetupAppliedKind`: three names occur in both, but `varno` is only a
 * part, while `varnoSettings`, `signatures`, `acknowledgements` and `hours` are only applied
 * kinds.
 */
export type SetupPart = (typeof SETUP_PARTS)[number];

/** What applying a set-up can add, in the order in which the result is told. */
export const SETUP_APPLIED_KINDS = [
  'varnoCategories',
  'varnoRules',
  'savedReplies',
  'varnoSettings',
  'signatures',
  'acknowledgements',
  'hours',
] as const;
/**
 * A kind added to the list widens this type, and the labels below then fail to compile until they
 * have an entry for it.
 */
export type SetupAppliedKind = (typeof SETUP_APPLIED_KINDS)[number];

/**
 * `satisfies` demands an entry for each kind while keeping the exact type of the entries. It asks
 * only for an object, so `one` and `several` both have to be written by hand, even where they are
 * the same, as for `hours`.
 */
export const SETUP_APPLIED_LABELS = {
  varnoCategories: { one: wordKey('category'), several: wordKey('categories') },
  varnoRules: { one: wordKey('sorting rule'), several: wordKey('sorting rules') },
  savedReplies: { one: wordKey('saved reply'), several: wordKey('saved replies') },
  varnoSettings: { one: wordKey('setting'), several: wordKey('settings') },
  signatures: { one: wordKey('mailbox signature'), several: wordKey('mailbox signatures') },
  acknowledgements: {
    one: wordKey('“we got your email” reply'),
    several: wordKey('“we got your email” replies'),
  },
  hours: { one: wordKey('vavado hours'), several: wordKey('vavado hours') },
} as const satisfies Record<SetupAppliedKind, object>;

/**
 * `teamSize` is null rather than 0, so an unknown size stays distinct from a number. This is one
 * shared object, and `as const` protects it only in the types, so spread it into a new one to fill
 * it in. Its fields have literal types such as `''`, which means that a filled profile needs a
 * wider type.
 */
export const EMPTY_PROFILE = {
  businessName: '',
  whatWeDo: '',
  customers: '',
  goals: '',
  strengths: '',
  challenges: '',
  teamSize: null,
  region: '',
} as const;
