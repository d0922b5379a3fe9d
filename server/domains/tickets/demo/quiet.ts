/** The demo company's tickets that need nobody: done, automatic, spam and deleted. */
import { minutesAgo, workday } from '#server/core/demo.ts';
import { type DemoTicket, newsletter } from './ticket.ts';

/** By their numbers. */
export const quietDemoTickets = (): Readonly<Record<number, DemoTicket>> => ({
  1041: {
    subject: 'Your order 48811 is on its way',
    customer: 'Kowalski Parts <orders@kowalski-parts.example>',
    automatic: true,
    letters: [
      [
        'customer',
        minutesAgo(58),
        '4 × expansion vessel 12 l\n10 × elbow 15 mm\n\nYour parcel arrives tomorrow before nine.',
        {
          html: newsletter({
            from: 'Kowalski Parts',
            colour: '#2f6f4e',
            title: 'Tomorrow before nine',
            intro: 'Order 48811 has left our shelves.',
            items: [
              ['4 × expansion vessel', '12 litres, connection 3/4"'],
              ['10 × elbow', '15 mm, copper'],
            ],
            button: 'Where is it?',
          }),
        },
      ],
    ],
  },
  1036: {
    subject: 'Heat pumps in winter: what to tell your customers',
    customer: 'The Warm House <news@warmhouse.example>',
    automatic: true,
    letters: [
      [
        'customer',
        minutesAgo(160),
        'Heat pumps in winter\n\nThey work below zero. Here is what to say when somebody asks.',
        {
          html: newsletter({
            from: 'The Warm House',
            colour: '#b4552d',
            title: 'Yes, they work below zero',
            intro: 'The question comes with the first frost. Three answers that people remember:',
            items: [
              [
                'A fridge, the other way round',
                'It takes the warmth out of cold air, as your fridge does with milk.',
              ],
              ['One unit in, three units out', 'Even at minus five. At minus fifteen it is still two.'],
              ['The noise', 'As loud as a dishwasher, three metres from the wall.'],
            ],
            button: 'Read all of it',
          }),
        },
      ],
    ],
  },
  1033: {
    subject: 'Dripping tap in the staff kitchen',
    customer: 'Eastbridge Library <desk@library.example>',
    with: 'Priya',
    category: 'Leaks',
    status: 'done',
    letters: [
      ['customer', workday(1, '10:40'), 'The tap in our staff kitchen drips, quietly but without end.'],
      ['Priya', workday(1, '10:55'), 'It needs a new washer. Ben passes by at noon and has one with him.'],
      [
        'customer',
        workday(1, '12:30'),
        'Silence! Thank you, this is a library after all.',
        { reactions: { Ben: '🤫' } },
      ],
    ],
  },
  1030: {
    subject: 'A parcel for you arrives today',
    customer: 'Swift Parcel <no-reply@swiftparcel.example>',
    automatic: true,
    letters: [
      ['customer', workday(2, '06:30'), 'One parcel, between 10:00 and 12:00. Somebody has to sign for it.'],
    ],
  },
  1027: {
    subject: 'Congratulations, you have been selected!!!',
    customer: 'Prize Department <winner@lucky-prize.example>',
    status: 'spam',
    letters: [
      [
        'customer',
        workday(2, '03:12'),
        'Dear beneficiary,\n\nyour address has won 2,500,000. Send us your bank details within 24 hours.',
        { files: ['Winning certificate.exe'] },
      ],
    ],
  },
  1025: {
    subject: 'Your statement for last month is ready',
    customer: 'Harbour Bank <service@harbourbank.example>',
    mailbox: 'Accounts',
    automatic: true,
    letters: [
      [
        'customer',
        workday(3, '05:00'),
        'Your statement is ready in online banking. We never send it by e-mail.',
      ],
    ],
  },
  1021: {
    subject: 'Out of office: Annual boiler service',
    customer: 'Anna Weiss <anna.weiss@mail.example>',
    automatic: true,
    letters: [
      [
        'customer',
        workday(4, '08:01'),
        'I am on holiday until Monday and read no e-mail. In urgent cases my colleagues are glad to help.',
      ],
    ],
  },
  1019: {
    subject: 'Test',
    customer: 'Leo Brandt <leo@marlowfinch.example>',
    deleted: { by: 'Priya', at: workday(4, '14:00') },
    letters: [['customer', workday(4, '13:58'), 'Does this arrive?']],
  },
  1018: {
    subject: 'Smell of gas in the cellar',
    customer: 'Hannah Berg <hannah.berg@mail.example>',
    with: 'Tomas',
    category: 'Boilers',
    priority: 'urgent',
    status: 'done',
    letters: [
      ['customer', workday(5, '07:20'), 'There is a faint smell of gas in our cellar. What shall we do?'],
      [
        'Tomas',
        workday(5, '07:22'),
        'Open the windows, touch no switches, leave the house and ring the gas emergency line now. I am calling you.',
      ],
      [
        'customer',
        workday(5, '09:30'),
        'They found a loose joint at the meter and closed it. Everyone is fine. Thank you for the quick call.',
        { reactions: { Nora: '🙏', Priya: '❤️' } },
      ],
    ],
  },
  1016: {
    subject: 'Weekly report of your website',
    customer: 'Sitemeter <reports@sitemeter.example>',
    automatic: true,
    letters: [
      [
        'customer',
        workday(5, '06:00'),
        '214 people visited your pages. The most read one: What does F28 mean?',
      ],
    ],
  },
  1015: {
    subject: 'Thank you',
    customer: 'Ruth Keller <ruth.keller@mail.example>',
    with: 'Jonas',
    status: 'done',
    letters: [
      [
        'customer',
        workday(5, '18:10'),
        'Jonas stayed until eight so that I had a warm flat. I am 84 and wanted to write this down.',
      ],
      [
        'Nora',
        workday(4, '08:00'),
        'Dear Mrs Keller, I have read it aloud at the depot. He went quite red. Thank you!',
      ],
    ],
  },
  1013: {
    subject: 'RE: RE: Your invoice is OVERDUE',
    customer: 'Billing <billing@pay-now.example>',
    mailbox: 'Accounts',
    status: 'spam',
    letters: [['customer', workday(6, '02:44'), 'Final notice. Click here to avoid legal steps.']],
  },
  1011: {
    subject: 'New price list from the first of the month',
    customer: 'Kowalski Parts <news@kowalski-parts.example>',
    automatic: true,
    letters: [
      [
        'customer',
        workday(6, '12:00'),
        'Copper goes up by four percent, thermostats go down by two.',
        { files: ['Price list.pdf'] },
      ],
    ],
  },
  1009: {
    subject: 'Is the new boiler too large?',
    customer: 'Karim Haddad <karim.haddad@mail.example>',
    with: 'Nora',
    category: 'Boilers',
    status: 'done',
    letters: [
      [
        'customer',
        workday(7, '13:00'),
        'A neighbour says that 24 kW is far too much for 90 square metres. Is he right?',
      ],
      [
        'Nora',
        workday(7, '14:20'),
        'For the rooms he is. The 24 kW are for the shower: hot water needs more than heating does. It runs at 6 kW most of the time.\n\nYour guarantee hangs beside the boiler. Here is a picture of it, in case the card gets wet.',
        { files: ['IMG_2041.jpg'] },
      ],
      ['customer', workday(7, '14:45'), 'I will tell him with great pleasure.'],
    ],
  },
  1008: {
    subject: 'Receipt for the tax office',
    customer: 'Mina Rahman <mina.rahman@mail.example>',
    mailbox: 'Accounts',
    with: 'Ella',
    category: 'Invoices',
    status: 'done',
    letters: [
      [
        'customer',
        workday(7, '10:00'),
        'Could I have the hours on the invoice listed apart? The tax office wants to see them.',
      ],
      [
        'Ella',
        workday(7, '10:30'),
        'Here it is, with the hours in a line of their own.',
        { files: ['Invoice 2198.pdf'] },
      ],
    ],
  },
  1007: {
    subject: 'Key returned?',
    customer: 'Paul Okafor <paul.okafor@mail.example>',
    with: 'Tomas',
    status: 'done',
    letters: [
      ['customer', workday(8, '09:00'), 'Did Ben leave our key with the neighbour?'],
      [
        'Tomas',
        workday(8, '09:12'),
        'With Mrs Lang on the second floor, at half past four.',
        { sentOutside: true },
      ],
    ],
  },
  1005: {
    subject: 'Roadworks in Station Road',
    customer: 'Eastbridge Council <noreply@eastbridge.example>',
    automatic: true,
    letters: [
      [
        'customer',
        workday(9, '07:00'),
        'Station Road has one lane only from Monday to Friday. Please allow for more time.',
      ],
    ],
  },
  1004: {
    subject: 'Can we paint the radiators?',
    customer: 'Lena Fischer <lena.fischer@mail.example>',
    with: 'Jonas',
    category: 'Heating',
    status: 'done',
    letters: [
      ['customer', workday(9, '17:15'), 'We would like them green. Is there anything against it?'],
      [
        'Jonas',
        workday(8, '08:05'),
        'Green is fine. Take paint for radiators, let them cool first, and leave the valves as they are.',
      ],
      [
        'customer',
        workday(6, '19:30'),
        'They are green now. The valves are only a little bit green.',
        { files: ['radiators.jpg'] },
      ],
    ],
  },
  1002: {
    subject: 'Cheap followers for your company',
    customer: 'Growth Guru <hi@growth-guru.example>',
    status: 'spam',
    letters: [['customer', workday(10, '04:20'), 'Hi dear, want 10,000 followers until Friday?']],
  },
  1000: {
    subject: 'Wrong address, sorry',
    customer: 'Sofia Marin <sofia.marin@mail.example>',
    deleted: { by: 'Tomas', at: workday(10, '12:00') },
    letters: [
      ['customer', workday(10, '11:45'), 'This was meant for my dentist. Please forget about my tooth.'],
    ],
  },
  999: {
    subject: 'Water meter runs at night',
    customer: 'Eric Lang <eric.lang@mail.example>',
    with: 'Ben',
    category: 'Leaks',
    status: 'done',
    letters: [
      ['customer', workday(10, '07:30'), 'The water meter turns although everything is off.'],
      [
        'Ben',
        workday(10, '08:00'),
        'It is nearly always the toilet. Put a little ink in the tank, and look into the bowl after an hour.',
      ],
      ['customer', workday(10, '20:15'), 'It is blue. You were right.'],
    ],
  },
  997: {
    subject: 'Appointment moved',
    customer: 'Julia Grey <julia.grey@mail.example>',
    with: 'Tomas',
    status: 'done',
    letters: [
      ['customer', workday(11, '08:10'), 'Could we make it Wednesday instead of Tuesday?'],
      ['Tomas', workday(11, '08:15'), 'Wednesday at nine it is.'],
    ],
  },
  996: {
    subject: 'Discount for two flats?',
    customer: 'Stefan Novak <stefan.novak@mail.example>',
    with: 'Nora',
    category: 'Quotes',
    status: 'done',
    letters: [
      [
        'customer',
        workday(11, '12:00'),
        'My sister lives one floor up and needs the same. Is it cheaper together?',
      ],
      [
        'Nora',
        workday(11, '13:30'),
        'Yes: we drive only once, so you both save the way. That is 10 percent.',
      ],
    ],
  },
  995: {
    subject: 'Your domain renews in 30 days',
    customer: 'Namehouse <billing@namehouse.example>',
    mailbox: 'Accounts',
    automatic: true,
    letters: [
      [
        'customer',
        workday(12, '01:00'),
        'marlowfinch.example renews by itself. There is nothing for you to do.',
      ],
    ],
  },
  994: {
    subject: 'Shower too hot',
    customer: 'Greta Holm <greta.holm@mail.example>',
    with: 'Ben',
    status: 'done',
    letters: [
      ['customer', workday(12, '07:45'), 'Since the new boiler the shower is far too hot.'],
      [
        'Ben',
        workday(12, '08:30'),
        'Turn the left dial from 6 to 4. If you send me a picture, I will tell you which one is left.',
      ],
      ['customer', workday(12, '08:50'), 'Perfect now. The left one is on the left.'],
    ],
  },
  993: {
    subject: 'Cellar under water',
    customer: 'Nils Weber <nils.weber@mail.example>',
    with: 'Jonas',
    category: 'Leaks',
    priority: 'urgent',
    status: 'done',
    letters: [
      ['customer', workday(12, '06:05'), 'Five centimetres of water in the cellar!'],
      [
        'Jonas',
        workday(12, '06:09'),
        'Close the main tap, red handle next to the meter. I am on my way with a pump.',
      ],
      [
        'Jonas',
        workday(12, '11:40'),
        'The hose of the washing machine had come off. It has a proper clamp now. Keep the window open for three days.',
      ],
    ],
  },
  992: {
    subject: 'Do you train apprentices?',
    customer: 'Amal Yusuf <amal.yusuf@mail.example>',
    with: 'Nora',
    status: 'done',
    letters: [
      [
        'customer',
        workday(13, '16:00'),
        'I finish school this summer and would like to learn the trade. May I come for a day?',
      ],
      [
        'Nora',
        workday(13, '16:20'),
        'With pleasure! Come on any Friday at seven, and ask for Leo. He knows best how it feels.',
      ],
    ],
  },
  991: {
    subject: 'Invoice 2190 paid twice',
    customer: 'Oakfield Primary School <office@oakfield.example>',
    client: 'Oakfield School',
    mailbox: 'Accounts',
    with: 'Ella',
    category: 'Invoices',
    status: 'done',
    letters: [
      [
        'customer',
        workday(13, '11:00'),
        'We paid invoice 2190 twice, it seems. Could you send one of the payments back?',
      ],
      ['Ella', workday(13, '11:20'), 'You did. The second one is on its way back to you since a minute ago.'],
    ],
  },
  990: {
    subject: 'Urgent business proposal',
    customer: 'Dr. Prince <prince@royal-fund.example>',
    status: 'spam',
    letters: [
      ['customer', workday(13, '03:33'), 'I write to you in strict confidence about a sum of money.'],
    ],
  },
  989: {
    subject: 'Quote for a new kitchen sink',
    customer: 'Carla Silva <carla.silva@mail.example>',
    with: 'Nora',
    category: 'Quotes',
    status: 'done',
    letters: [
      ['customer', workday(13, '09:00'), 'What would it cost to put in a sink that we bought ourselves?'],
      [
        'Nora',
        workday(13, '09:25'),
        'Two hours and a new trap. If the worktop has its hole already, one hour.',
      ],
      ['customer', workday(13, '12:00'), 'It has a hole, but for another sink.'],
      ['Nora', workday(13, '12:10'), 'Then it is two hours, and I bring the saw.'],
    ],
  },
  988: {
    subject: 'Radiator key',
    customer: 'Henry Moss <henry.moss@mail.example>',
    with: 'Priya',
    status: 'done',
    letters: [
      ['customer', workday(14, '18:00'), 'Where do I get a key for bleeding radiators?'],
      ['Priya', workday(13, '08:00'), 'From us, in an envelope, today. It is a present.'],
    ],
  },
  987: {
    subject: 'Boiler service at Voss & Partner',
    customer: 'Hannah Voss <h.voss@vosspartner.example>',
    client: 'Voss & Partner',
    with: 'Jonas',
    category: 'Boilers',
    status: 'done',
    letters: [
      [
        'customer',
        workday(16, '09:00'),
        'Could you do the service before we move out? The landlord asks for the sheet.',
      ],
      [
        'Jonas',
        workday(14, '16:30'),
        'It is done, and the sheet is attached. I also closed a small leak behind the plinth.',
        { files: ['Service sheet.pdf'] },
      ],
    ],
  },
  986: {
    subject: 'Warm floor, cold feet',
    customer: 'Petra Lund <petra.lund@mail.example>',
    with: 'Jonas',
    category: 'Heating',
    status: 'done',
    letters: [
      ['customer', workday(16, '20:00'), 'The floor heating shows 22 degrees, and my feet disagree.'],
      [
        'Jonas',
        workday(15, '08:20'),
        'The sensor lies under your new rug. Move the rug by a metre, and tell me tomorrow.',
      ],
      ['customer', workday(14, '07:30'), 'My feet agree.'],
    ],
  },
  985: {
    subject: 'Test of the new mailbox',
    customer: 'Tomas Reyes <tomas@marlowfinch.example>',
    deleted: { by: 'Tomas', at: workday(17, '10:00') },
    letters: [['customer', workday(17, '09:55'), 'One, two, three.']],
  },
  984: {
    subject: 'Opening hours at Christmas',
    customer: 'Ivy Carter <ivy.carter@mail.example>',
    with: 'Priya',
    status: 'done',
    letters: [
      ['customer', workday(17, '14:00'), 'Is anybody there between the years, if the heating stops?'],
      ['Priya', workday(17, '14:05'), 'Always. Ring the usual number, and whoever has the phone comes.'],
    ],
  },
  983: {
    subject: 'Pump makes a noise',
    customer: 'Olga Marek <olga.marek@mail.example>',
    with: 'Ben',
    category: 'Heating',
    status: 'done',
    letters: [
      ['customer', workday(18, '10:00'), 'Our pump hums like a swarm of bees.'],
      [
        'Ben',
        workday(18, '10:40'),
        'Set it to level 2, it has been running at 3 all summer. The bees will be gone.',
      ],
    ],
  },
});
