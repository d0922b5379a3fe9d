/** The demo company's tickets that somebody has to think of: unanswered, waiting and put away for later. */

import { fromNow } from '#server/core/clock.ts';
import { minutesAgo, workday } from '#server/core/demo.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { linesToHtml } from '#shared/vocabulary/signatures.ts';
import { type DemoTicket, quoting } from './ticket.ts';

/**
 * Gives a moment `count` times `DAY_MS` ahead, so `days(3)` hands 3 × `DAY_MS` to `fromNow`. The
 * tickets use it for what still lies ahead: the `snoozedUntil` of 1023, 1012 and 998, and the
 * `sendAt` of the held letter in 1014. Letters that were already written get their times from
 * `minutesAgo` and `workday` instead. It is called inside `openDemoTickets`, which is a function
 * and not a constant, so the moments are worked out anew on each call and do not stay at the time
 * when the module was loaded.
 */
const days = (count: number) => fromNow(count * DAY_MS);

/**
 * Stands outside the tickets because letter 1037 needs the same words twice: once as its plain
 * text, and once through `linesToHtml` inside the `<p>` of its `html`. With one source the two
 * versions cannot drift apart when somebody edits the wording. The picture below that paragraph is
 * not part of this text. It is tied to the letter by name: `data-file-id` in the `html` repeats
 * the entry in `files`, so a new file name has to be written in both places. The text holds no
 * time, so it can be built once for all calls.
 */
const leakText =
  'Good morning,\n\nthere is water under the coffee machine again. We put a bucket under it for now. The stopcock turns but the drip goes on, so I think it is the joint behind the wall.\n\nThe kitchen is open until four. Could somebody come after that?\n\nRosa';

/** By their numbers. */
export const openDemoTickets = (): Readonly<Record<number, DemoTicket>> => ({
  1042: {
    subject: 'No hot water since this morning',
    customer: 'Helen Ashworth <helen.ashworth@mail.example>',
    with: 'Priya',
    category: 'Boilers',
    priority: 'urgent',
    letters: [
      [
        'customer',
        minutesAgo(76),
        'Good morning,\n\nthe boiler shows F28 again and we have no hot water. We have a newborn in the house, so I would be very glad if someone could come today.\n\nHelen Ashworth\nMill Lane 4',
        { files: ['boiler-display.jpg'] },
      ],
      [
        'Priya',
        minutesAgo(70),
        'I am sorry you woke up to that, Helen. Ben can be with you between 11 and 12 today. Please leave the boiler off until then.',
      ],
      [
        'customer',
        minutesAgo(19),
        'Wonderful, thank you. Should we clear anything away before he comes?',
        { reactions: { Tomas: '❤️', Ben: '❤️' } },
      ],
      [
        'Priya',
        minutesAgo(17),
        'Just the space in front of the boiler, about an arm’s length. Ben brings everything else, and he will call ten minutes before he arrives.',
      ],
      [
        'customer',
        minutesAgo(14),
        'Done, and the kettle is on. One more question: the boiler is 17 years old. If it is the valve again, does a repair still make sense, or should we think about a new one?\n\nOn our last visit you mentioned a quote.',
      ],
    ],
  },
  1040: {
    subject: 'Radiators in classroom 4',
    customer: 'Oakfield Primary School <caretaker@oakfield.example>',
    client: 'Oakfield School',
    with: 'Priya',
    category: 'Heating',
    draft: {
      by: 'Halvo Qimo',
      text: 'Hello Mr Bailey,\n\nthank you for the picture, it helps. The two radiators at the window have air in them, so Jonas will bleed them this afternoon. He also brings the new expansion vessel.\n\nHe comes after the last lesson and needs about an hour.',
      checks: ['This afternoon is still free for Jonas', 'The last lesson ends at 15:15'],
    },
    letters: [
      [
        'customer',
        workday(6, '10:20'),
        'Dear Marlow & Finch,\n\nclassroom 4 does not get warmer than 16 degrees. The children wear their coats. Could somebody look at the radiators?\n\nKind regards\nGeorge Bailey, caretaker',
      ],
      ['Priya', workday(6, '10:45'), 'Jonas will be with you tomorrow at ten, with new valves.'],
      ['customer', workday(5, '14:05'), 'He was here, and three of five are hot. What a difference!'],
      [
        'customer',
        minutesAgo(52),
        'Hi Priya,\n\nthe new valves are holding, but the two at the window still stay cold. I took a picture with the camera that shows the heat. Is it air?\n\nGeorge Bailey',
        { files: ['radiators.jpg'] },
      ],
    ],
  },
  1039: {
    subject: 'Quote for the bathroom refit',
    customer: 'David Okafor <david.okafor@mail.example>',
    with: 'Nora',
    category: 'Quotes',
    letters: [
      [
        'customer',
        workday(12, '19:40'),
        'Hello,\n\nwe would like to redo our bathroom: shower instead of the bath, a new basin, and a radiator for towels. Would you come and have a look?\n\nDavid Okafor',
      ],
      [
        'Nora',
        workday(11, '08:30'),
        'Gladly. Would Thursday at 17:00 suit you? I need half an hour and a tape measure.',
      ],
      ['customer', workday(11, '12:10'), 'Thursday is good. The tape measure we have.'],
      [
        'Nora',
        workday(8, '17:50'),
        'Thank you for the coffee. I measured everything twice. Two questions before I write the quote: shall the tiles go up to the ceiling, and do you want to keep the window sill?',
      ],
      [
        'customer',
        workday(7, '20:15'),
        'Up to the ceiling in the shower, half way elsewhere. The window sill can go.\n\nMy wife Ada reads along now, she has the better taste.',
        { cc: ['ada.okafor@mail.example'] },
      ],
      [
        'Ada Okafor <ada.okafor@mail.example>',
        workday(7, '20:40'),
        'Hello Nora! White tiles, please, and nothing that has to be polished.',
        { cc: ['david.okafor@mail.example'] },
      ],
      [
        'Nora',
        workday(1, '16:20'),
        'Dear Ada, dear David,\n\nhere is the quote, with two prices for the shower: the standard tray and the lower one. The lower one takes a day longer, because the drain has to move.\n\nIt holds for six weeks.',
        { cc: ['ada.okafor@mail.example'], files: ['Quote 118 bathroom.pdf'], reactions: { Priya: '👍' } },
      ],
      [
        'customer',
        minutesAgo(64),
        'Thank you for the quick visit. One question on the shower tray: is the lower one possible without a step at the door?\n\nOn Monday, Nora Finch wrote:\n> here is the quote, with two prices for the shower',
        {
          cc: ['ada.okafor@mail.example'],
          html: quoting(
            'Thank you for the quick visit. One question on the shower tray: is the lower one possible without a step at the door?',
            {
              who: 'Nora Finch',
              when: 'Monday at 16:20',
              text: 'Dear Ada, dear David,\n\nhere is the quote, with two prices for the shower: the standard tray and the lower one. The lower one takes a day longer, because the drain has to move.\n\nIt holds for six weeks.',
            },
          ),
        },
      ],
    ],
  },
  1038: {
    subject: 'Second set of keys for the flat above Café Linden',
    with: 'Jonas',
    status: 'waiting',
    waitingOn: { member: 'Jonas' },
    at: minutesAgo(140),
    letters: [],
  },
  1037: {
    subject: 'Leak under the coffee machine',
    customer: 'Rosa Lindqvist <rosa@cafelinden.example>',
    client: 'Café Linden',
    with: 'Priya',
    category: 'Leaks',
    priority: 'high',
    letters: [
      [
        'customer',
        minutesAgo(125),
        leakText,
        {
          html: `<p>${linesToHtml(leakText)}</p><img alt="A red bucket" width="320" data-file-id="under-the-counter.jpg">`,
          files: ['under-the-counter.jpg'],
        },
      ],
    ],
  },
  1035: {
    subject: 'Annual boiler service',
    customer: 'Martin Grey <martin.grey@mail.example>',
    with: 'Priya',
    category: 'Boilers',
    letters: [
      [
        'customer',
        workday(4, '09:15'),
        'Hello, it is that time of the year again. When can you come for the boiler?',
      ],
      [
        'Priya',
        workday(4, '09:40'),
        'Hello Martin, Ben has time next week. Which day do you like best?',
        { delivery: 'bounced', deliveryError: 'mailbox_full' },
      ],
      [
        'customer',
        minutesAgo(180),
        'My mailbox was full, so your answer may have got lost. I have thrown out 4,000 newsletters.\n\nWould the week of the 12th work? I am home every day until noon, and the dog is friendly.',
      ],
    ],
  },
  1034: {
    subject: 'Do you cover Eastbridge?',
    chat: {
      liveChat: true,
      hotLead: true,
      visitorSeenAt: workday(1, '15:31'),
      leadReason: 'prices',
      leadAt: workday(1, '15:22'),
      answers: [
        { id: 'place', label: 'Where do you live?', value: 'Eastbridge, from March' },
        { id: 'owner', label: 'Is the house yours?', value: true },
      ],
    },
    letters: [
      [
        'customer',
        workday(1, '15:20'),
        'Hello! We are moving to Eastbridge in March and look for someone who looks after heat pumps.',
      ],
      [
        'Halvo Qimo',
        workday(1, '15:20'),
        'Eastbridge is on our way every day. For heat pumps I ask a colleague, one moment.',
      ],
      [
        'customer',
        workday(1, '15:22'),
        'Great, it is a new house with 180 square metres. What would a yearly service cost?',
      ],
    ],
  },
  1032: {
    subject: 'Visit on Thursday',
    customer: 'Clara Weiss <clara.weiss@mail.example>',
    with: 'Tomas',
    category: 'Heating',
    status: 'waiting',
    letters: [
      ['customer', workday(1, '11:00'), 'Which time on Thursday? I have a meeting at ten.'],
      [
        'Tomas',
        workday(1, '11:20'),
        'Either eight or two in the afternoon. Tell me which, and I will write it in.',
      ],
    ],
  },
  1031: {
    subject: 'Invoice 2207: wrong address',
    customer: 'Hannah Voss <h.voss@vosspartner.example>',
    client: 'Voss & Partner',
    mailbox: 'Accounts',
    with: 'Ella',
    category: 'Invoices',
    letters: [
      [
        'customer',
        workday(1, '10:05'),
        'Dear Ms Sorensen,\n\nthe invoice went to our old office. Could you send it again to the address below?\n\nThank you,\nHannah Voss\n\nVoss & Partner\nHarbour Street 12\nEastbridge',
        { files: ['Invoice 2207.pdf'] },
      ],
    ],
  },
  1029: {
    subject: 'Thermostat in the guest room',
    customer: 'Omar Rahman <omar.rahman@mail.example>',
    with: 'Jonas',
    category: 'Heating',
    status: 'waiting',
    draft: { by: 'Halvo Qimo', text: 'Mr Rahman only says thank you.', noReply: true },
    letters: [
      [
        'customer',
        workday(2, '08:40'),
        'The thermostat in the guest room is dark. New batteries did not help.',
      ],
      [
        'Jonas',
        workday(2, '09:05'),
        'Try turning the batteries around once. If it stays dark, I bring a new one on Friday.',
      ],
      [
        'customer',
        workday(2, '09:20'),
        'It was the batteries. How embarrassing, and thank you!',
        { reactions: { Jonas: '😄' } },
      ],
    ],
  },
  1028: {
    subject: 'Re: Underfloor heating upstairs',
    customer: 'Peter Lang <peter.lang@mail.example>',
    with: 'Nora',
    category: 'Quotes',
    draft: {
      by: 'Nora',
      text: 'Dear Mr Lang,\n\nthe hall can stay as it is. We lift the first row of boards at the door and put them back afterwards.',
    },
    letters: [
      [
        'customer',
        workday(9, '18:30'),
        'Is underfloor heating possible in an old house, upstairs, with wooden boards?',
      ],
      ['Nora', workday(8, '09:10'), 'It often is. Could you send me the plans of the floor?'],
      [
        'customer',
        workday(2, '14:40'),
        'The plans are attached. My wife asks whether the floor in the hall can stay as it is.',
        { files: ['Upper floor.pdf'] },
      ],
    ],
  },
  1026: {
    subject: 'Gurgling noise in the night',
    customer: 'Mila Novak <mila.novak@mail.example>',
    with: 'Priya',
    category: 'Heating',
    status: 'waiting',
    letters: [
      [
        'customer',
        workday(2, '07:10'),
        'Our heating gurgles at three in the morning. The cat is convinced that it is alive.',
      ],
      [
        'Priya',
        workday(2, '08:15'),
        'The cat is nearly right, it is air. What does the pressure gauge show, and is the needle in the green part?',
      ],
    ],
  },
  1024: {
    subject: 'Water pressure drops in the evening',
    customer: 'Amira Haddad <amira.haddad@mail.example>',
    category: 'Leaks',
    letters: [
      [
        'customer',
        workday(3, '19:10'),
        'Hello,\n\nIt is fine until about six, then the shower is a trickle. The neighbours say the same. Is that something you can mend, or is it the waterworks?\n\nAmira Haddad',
      ],
    ],
  },
  1023: {
    subject: 'Boiler for the summer house',
    customer: 'Felix Moreau <felix.moreau@mail.example>',
    with: 'Nora',
    category: 'Quotes',
    snoozedUntil: days(24),
    letters: [
      [
        'customer',
        workday(3, '16:00'),
        'We open the summer house next month. Could you write again then? I will have measured the cellar.',
      ],
    ],
  },
  1022: {
    subject: 'New tap for the garden',
    customer: 'Ines Silva <ines.silva@mail.example>',
    with: 'Ben',
    status: 'waiting',
    letters: [
      ['customer', workday(3, '13:30'), 'Could you fit a tap on the outside wall, behind the kitchen?'],
      [
        'Ben',
        workday(3, '15:00'),
        'Yes, in about two hours. It should be one that empties itself, or it will freeze.',
        { delivery: 'failed', deliveryError: 'connection_failed' },
      ],
    ],
  },
  1020: {
    subject: 'Maintenance plan for Café Linden',
    customer: 'Mateo Silva <mateo@cafelinden.example>',
    client: 'Café Linden',
    with: 'Nora',
    category: 'Quotes',
    status: 'waiting',
    waitingOn: 'client',
    letters: [
      [
        'Nora',
        workday(4, '10:30'),
        'Hello Mateo, here is how a year with us would look: two visits, and nobody has to remember them.',
        { files: ['Maintenance plan.pdf'] },
      ],
      [
        'customer',
        workday(4, '11:10'),
        'Thanks! Rosa decides, I only make the coffee. She will read it at the weekend.',
      ],
    ],
  },
  1017: {
    subject: 'Who pays for the pipe in the shared wall?',
    customer: 'Noor Berg <noor.berg@mail.example>',
    with: 'Ella',
    mailbox: 'Accounts',
    category: 'Invoices',
    status: 'waiting',
    letters: [
      [
        'customer',
        workday(5, '17:45'),
        'The pipe serves both flats. Can the invoice be split between us and number 9?',
        { cc: ['number9@old-mail.example'] },
      ],
      [
        'Ella',
        workday(4, '09:00'),
        'Of course. I will write two invoices over half of it each, as soon as you both agree.',
        { cc: ['number9@old-mail.example'], delivery: 'bounced', deliveryError: 'cc_bounced' },
      ],
    ],
  },
  1014: {
    subject: 'Heating off during the holidays?',
    customer: 'Tom Berg <tom.berg@mail.example>',
    with: 'Priya',
    category: 'Heating',
    status: 'waiting',
    hold: {
      by: 'Priya',
      sendAt: days(1),
      text: 'Hello Tom, a reminder as promised: set the thermostats to the snowflake before you leave, and close the main tap.',
      then: 'done',
    },
    letters: [
      [
        'customer',
        workday(6, '12:00'),
        'We are away for two weeks. Can we switch the heating off? And would you remind me the day before?',
      ],
      ['Priya', workday(6, '12:25'), 'Better not, with this frost. I will remind you.'],
    ],
  },
  1012: {
    subject: 'Offer for solar panels on the depot',
    customer: 'Sunfield Energy <hello@sunfield.example>',
    with: 'Nora',
    snoozedUntil: days(3),
    letters: [
      [
        'customer',
        workday(6, '09:40'),
        'Dear Ms Finch, as discussed I will send the numbers for your roof early next week.',
      ],
    ],
  },
  1010: {
    subject: 'Heizkörper im Büro klopft',
    customer: 'Jörg Brandt <joerg.brandt@mail.example>',
    with: 'Jonas',
    category: 'Heating',
    status: 'waiting',
    letters: [
      [
        'customer',
        workday(7, '08:20'),
        'Guten Morgen,\n\nder Heizkörper im Büro klopft, sobald er warm wird. Haben Sie diese Woche Zeit?\n\nMit freundlichen Grüßen\nJörg Brandt',
      ],
      [
        'Jonas',
        workday(7, '08:50'),
        'Guten Morgen Herr Brandt, das ist meist ein Rohr, das sich dehnt. Passt Ihnen Donnerstag um neun?',
      ],
    ],
  },
  1006: {
    subject: 'تسريب تحت المغسلة',
    customer: 'ليلى منصور <leila.mansour@mail.example>',
    with: 'Tomas',
    category: 'Leaks',
    status: 'waiting',
    letters: [
      [
        'customer',
        workday(8, '10:30'),
        'مرحباً،\n\nهناك تسريب صغير تحت المغسلة في المطبخ. هل يمكن لأحد أن يأتي هذا الأسبوع؟\n\nشكراً،\nليلى منصور',
      ],
      [
        'Tomas',
        workday(8, '11:00'),
        'Hello Leila, yes: tomorrow between nine and ten. Please put a bowl under it until then.',
      ],
    ],
  },
  1003: {
    subject: '給湯器の点検について',
    customer: '田中 由紀 <yuki.tanaka@mail.example>',
    with: 'Ben',
    category: 'Boilers',
    status: 'waiting',
    letters: [
      [
        'customer',
        workday(9, '09:00'),
        'こんにちは。給湯器の点検をお願いしたいのですが、来週の空いている日を教えてください。\n\n田中',
      ],
      [
        'Ben',
        workday(9, '10:10'),
        'Hello Ms Tanaka, Tuesday at 10 or Wednesday at 14 would both work. Which do you prefer?',
      ],
    ],
  },
  1001: {
    subject: 'Parking for the van in Station Road',
    with: 'Tomas',
    status: 'waiting',
    waitingOn: { member: 'Tomas' },
    at: workday(9, '16:00'),
    letters: [],
  },
  998: {
    subject: 'Check the towel rail after a month',
    customer: 'Clara Moreau <clara.moreau@mail.example>',
    with: 'Ben',
    category: 'Leaks',
    snoozedUntil: days(9),
    letters: [
      [
        'customer',
        workday(10, '15:30'),
        'The new towel rail is dry so far. Shall we look again in a month, as you said?',
      ],
    ],
  },
});
