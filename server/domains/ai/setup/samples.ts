/** What a set-up holds where there is no engine: one for each kind of business, written by us. */
import type { SetupEngineInput } from '#shared/rules/qimo-setup.ts';
import type { CategoryColour } from '#shared/vocabulary/categories.ts';
import { INDUSTRIES, type Industry } from '#shared/vocabulary/qimo-setup.ts';

/** `words`: by which its rule knows an e-mail. */
type SampleCategory = readonly [name: string, color: CategoryColour, words: string];
/**
 * One entry feeds both halves of a set-up: sampleSetup reads `categories` and `question`,
 * sampleReplies reads `replies`. Both find their entry through sampleFor, so for the same record
 * the sorting and the texts come from the same kind of business.
 */
type Sample = {
  /**
   * Each tuple becomes a category and also the one rule that files into it, both under the same
   * name. Two tuples of an entry should therefore differ by more than upper and lower case:
   * setups.ts remembers what somebody left out by its lower-case name, and would treat such a pair
   * as one.
   */
  categories: readonly SampleCategory[];
  /**
   * The text is handed on as it stands, line breaks included. It must not be empty, because
   * setups.ts drops a reply without text before it numbers the rest.
   */
  replies: readonly (readonly [name: string, text: string])[];
  /**
   * It becomes a list of one, where an engine may ask up to three.
   */
  question: string;
};

/**
 * The keys are the `key` of an industry and not the name that a record carries; sampleFor
 * translates between them. As a Record over Industry it has to be complete: a new kind of business
 * in the vocabulary does not compile until it has an entry here. An entry may do without a red
 * category, as bookkeeping, real_estate and agency do, and then none of its rules gets a high
 * priority.
 */
const SAMPLES: Record<Industry, Sample> = {
  bookkeeping: {
    categories: [
      ['Tax returns', 'plum', 'tax return, self assessment, tax bill'],
      ['Receipts and statements', 'green', 'receipt, receipts, bank statement'],
      ['Payroll', 'blue', 'payroll, payslip, wages, new starter'],
      ['Our invoices', 'amber', 'your invoice, our fee, payment reminder'],
    ],
    replies: [
      [
        'Documents we need',
        'Thank you for your email. To finish this, we still need:\n\n- bank statements for the whole year\n- receipts for larger purchases\n\nYou can simply reply with them attached.',
      ],
      [
        'Documents received',
        'Thank you, your documents have arrived. We will look through them and write to you if anything is missing.',
      ],
    ],
    question: 'Which clients send their papers every month, and which once a year?',
  },
  trades: {
    categories: [
      ['Emergencies', 'red', 'leak, flooding, no heating, no power, emergency'],
      ['Quotes', 'plum', 'quote, estimate, how much'],
      ['Appointments', 'blue', 'appointment, reschedule, what time'],
      ['Invoices', 'amber', 'invoice, payment, receipt'],
    ],
    replies: [
      [
        'Photos for a quote',
        'Thank you for asking us. Could you send a few photos of the place, and tell us when somebody is at home? Then we can say what it would cost.',
      ],
      [
        'Job is booked',
        'Your job is booked. We will write again the day before with the time at which we arrive.',
      ],
    ],
    question: 'How soon do you come out for an emergency, and what does that cost?',
  },
  auto: {
    categories: [
      ['Bookings', 'blue', 'book, booking, appointment, service due'],
      ['Repairs and approvals', 'red', 'repair, approve, go ahead, noise, warning light'],
      ['Quotes', 'plum', 'quote, estimate, how much'],
      ['Invoices', 'amber', 'invoice, payment, receipt'],
    ],
    replies: [
      [
        'Ask for the car',
        'Thank you for your email. Which car is it (make, model and year), and when would you like to bring it in?',
      ],
      ['Ready for pickup', 'Good news: your car is ready. You can pick it up during our opening hours.'],
    ],
    question: 'Do you always ask before a repair costs more than you said?',
  },
  cleaning: {
    categories: [
      ['New bookings', 'green', 'book, booking, new clean, one-off'],
      ['Changes to visits', 'blue', 'reschedule, cancel, skip, another day'],
      ['Keys and access', 'teal', 'key, keys, access, alarm, door code'],
      ['Complaints', 'red', 'complaint, missed, not clean, broken, unhappy'],
      ['Invoices', 'amber', 'invoice, payment, receipt'],
    ],
    replies: [
      [
        'What we need for a price',
        'Thank you for asking us. To give you a price, we need to know how many rooms there are, how often you would like us to come, and your postcode.',
      ],
      ['Visit is moved', 'No problem, we have moved your visit. You will get the new time from us by email.'],
      [
        'Sorry about the last visit',
        'We are sorry that your last clean was not as it should be. We would like to put it right: which day suits you?',
      ],
    ],
    question: 'How late can customers cancel a visit without paying for it?',
  },
  salon: {
    categories: [
      ['Bookings', 'blue', 'book, booking, appointment, free slot'],
      ['Changes and cancellations', 'amber', 'cancel, reschedule, running late'],
      ['Products and gift cards', 'plum', 'gift card, voucher, product, shampoo'],
      ['Feedback', 'red', 'complaint, unhappy, allergic'],
    ],
    replies: [
      [
        'Which treatment',
        'Thank you for writing to us. Which treatment would you like, with whom, and on which days are you free?',
      ],
      ['Booking is changed', 'Your appointment has been changed. We look forward to seeing you.'],
    ],
    question: 'Do new clients need a patch test before colour?',
  },
  real_estate: {
    categories: [
      ['Viewings', 'blue', 'viewing, showing, visit the house, open house'],
      ['Offers', 'green', 'offer, asking price, accepted'],
      ['Documents', 'plum', 'contract, survey, proof of funds, identification'],
      ['Selling with us', 'amber', 'valuation, sell my, list my'],
    ],
    replies: [
      [
        'Arrange a viewing',
        'Thank you for your interest. On which days could you come for a viewing, and is there a number where we can reach you?',
      ],
      [
        'Documents before an offer',
        'Before we can pass your offer on, we need a proof of funds and a copy of your identification.',
      ],
    ],
    question: 'Who answers buyers, and who answers sellers?',
  },
  agency: {
    categories: [
      ['New projects', 'green', 'proposal, new project, brief, work with you'],
      ['Feedback and changes', 'blue', 'feedback, changes, revision, approved'],
      ['Meetings', 'teal', 'meeting, call, reschedule, agenda'],
      ['Invoices', 'amber', 'invoice, purchase order, payment'],
    ],
    replies: [
      [
        'First questions',
        'Thank you for thinking of us. What would you like to achieve, by when, and is there a budget in mind? Then we can suggest how to begin.',
      ],
      [
        'Feedback received',
        'Thank you, we have your feedback and will come back to you with the next version.',
      ],
    ],
    question: 'How many rounds of changes does a project include?',
  },
  clinic: {
    categories: [
      ['Appointments', 'blue', 'appointment, book, reschedule, cancel'],
      ['Forms', 'plum', 'form, intake, questionnaire, consent'],
      ['Questions after a visit', 'red', 'pain, swelling, after my visit, side effect'],
      ['Invoices and insurance', 'amber', 'invoice, insurance, receipt, claim'],
    ],
    replies: [
      [
        'Book an appointment',
        'Thank you for your email. On which days could you come, and have you been with us before?',
      ],
      [
        'Form before the first visit',
        'Before your first visit, please fill in the form that we have sent you. It takes about five minutes.',
      ],
    ],
    question: 'Whom should somebody call who is in pain outside your hours?',
  },
  retail: {
    categories: [
      ['Orders and delivery', 'blue', 'order, delivery, parcel, tracking'],
      ['Returns and refunds', 'red', 'return, refund, exchange, damaged, wrong size'],
      ['Product questions', 'plum', 'in stock, size, colour, does it'],
      ['Wholesale', 'green', 'wholesale, bulk, reseller'],
    ],
    replies: [
      [
        'Where is my order',
        'Thank you for your email. Could you send us your order number? Then we can tell you where your parcel is.',
      ],
      [
        'How to return',
        'You can return it. Pack it well, put your order number inside, and send it back to our address. You get your money back once it has arrived.',
      ],
    ],
    question: 'How many days do customers have to send something back?',
  },
  it_services: {
    categories: [
      ['Outages', 'red', 'down, offline, outage, nobody can, urgent'],
      ['Accounts and passwords', 'blue', 'password, locked out, new starter, access'],
      ['Devices', 'teal', 'printer, laptop, screen, slow'],
      ['Security', 'plum', 'phishing, virus, suspicious'],
      ['Invoices and licences', 'amber', 'invoice, licence, license, renewal'],
    ],
    replies: [
      [
        'First questions',
        'Thank you for telling us. So that we can help quickly: who is affected, since when, and what does the screen say? A photo is fine.',
      ],
      [
        'Suspicious email',
        'Well spotted. Please open no link and no file in it, and do not reply. Forward it to us, and then delete it.',
      ],
    ],
    question: 'Which problems should reach somebody at night?',
  },
};

/**
 * It is used when no industry was chosen, and also when the name in the record matches none in
 * INDUSTRIES. It has the same form as the others, so the code after sampleFor needs no case of its
 * own for it.
 */
const GENERAL: Sample = {
  categories: [
    ['Questions', 'blue', 'question, how do I, could you tell'],
    ['Appointments', 'teal', 'appointment, booking, reschedule'],
    ['Problems', 'red', 'complaint, broken, not working'],
    ['Invoices', 'amber', 'invoice, refund, receipt'],
  ],
  replies: [
    [
      'We are looking into it',
      'Thank you for your email. We are looking into it, and will write to you soon.',
    ],
    ['More details', 'Thank you for your email. Could you tell us a little more, so that we can help?'],
  ],
  question: 'Which emails do you get again and again?',
};

/**
 * The record holds the name of an industry, since recordFor in setups.ts has already replaced the
 * key by it. The comparison is exact, upper and lower case included, and null finds nothing, so
 * callers must be ready for undefined.
 */
const industryOf = (name: string | null) => INDUSTRIES.find((industry) => industry.name === name);

/**
 * The choice rests on `industry` alone. Somebody who writes “We clean.” in `about` but chooses no
 * industry gets GENERAL, because the words are not searched for a kind of business.
 */
const sampleFor = ({ industry }: SetupEngineInput): Sample => {
  const known = industryOf(industry);
  return known ? SAMPLES[known.key] : GENERAL;
};

/**
 * It gives the same answer for the same `industry` and `about`, and reads nothing else of the
 * record: neither an instruction nor what was left out changes it. That is no loss for what was
 * left out, because `suggested` in setups.ts marks those names afterwards. The return type is only
 * `object`, so the compiler does not notice a misspelt field here; the names have to be kept in
 * step with the reply that setupTask describes.
 */
export function sampleSetup(record: SetupEngineInput): object {
  const { industry, about } = record;
  const { categories, question } = sampleFor(record);
  // Their own words come first, then the general description of the industry, then nothing. The
  // cut counts UTF-16 units and can split an emoji that lies across places 1499 and 1500;
  // toWellFormed then replaces the lone half, so it has to come after slice. An empty result makes
  // `profile` null below, where otherwise an empty profile would be suggested.
  const whatWeDo = (about || industryOf(industry)?.about || '').slice(0, 1500).toWellFormed();
  // A tuple such as 'Complaints', 'red', 'complaint, missed, …' gives a category explained with
  // its first word, “complaint”, and a rule that looks for the whole list in subject or body. The
  // rule names its category by the same `name`, which is what ties the two together. The colour
  // decides more than the look: red makes the priority 'high' and changes the reason shown, so
  // recolouring a category also changes how urgent its e-mails are. Cleaning thus gets five
  // categories and five rules, one of them with a high priority.
  return {
    title: industry ? `Inbox for ${industry.toLowerCase()}` : 'Inbox for a small business',
    summary:
      'New emails are filed by what they are about, and the answers you give again and again are ready.',
    questions: [question],
    profile: whatWeDo ? { businessName: '', whatWeDo, customers: '', goals: '' } : null,
    categories: categories.map(([name, color, words]) => ({
      name,
      color,
      why: `Emails that mention words like “${words.split(', ')[0]}” stand together.`,
    })),
    rules: categories.map(([name, color, words]) => ({
      name,
      conditions: [{ field: 'subject_or_body', op: 'has_any_word', value: words }],
      category: name,
      priority: color === 'red' ? 'high' : null,
      askKettoAi: false,
      status: null,
      runsOn: 'new_ticket',
      why: color === 'red' ? 'These should not wait.' : 'It saves you sorting them by hand.',
    })),
    forYou: ['Connect the mailboxes that your customers write to, if one is missing.'],
    notPossible: [],
  };
}

/**
 * Only the saved replies depend on the kind of business; the `varno` part is the same for all. Its
 * unused settings hold false, '' and null, the values by which the engine too says “not asked
 * for”. The acknowledgement has to stay filled: setups.ts keeps `varno` only if sharing,
 * signature, hours or acknowledgement holds something, and the text for closed hours does not
 * count there.
 */
export const sampleReplies = (record: SetupEngineInput): object => ({
  savedReplies: sampleFor(record).replies.map(([name, text]) => ({
    name,
    text,
    why: 'Businesses like yours write this often.',
  })),
  varno: {
    why: 'Customers know at once that you have their email.',
    shareEvenly: false,
    signature: '',
    hours: null,
    acknowledgement:
      'Thank you for your email. It has reached us, and somebody will answer you as soon as they can.',
    acknowledgementOutOfHours:
      'Thank you for your email. We are closed right now, and will answer you once we are back.',
  },
});
