/** What people at the demo companies have been saying, up to a few minutes ago. */
import { minutesAgo, workday } from '#server/core/demo.ts';

/** People are named by their first names. What follows the text are its replies, and what else it has. */
export type Line = readonly [who: string, at: string, text: string, ...rest: (Line | More)[]];

/**
 * The object that may follow a line's text. Replies are arrays, and that difference is how inOrder
 * and asSaid tell the two apart. The first object found is the one used, so everything extra about
 * a message belongs in a single object, whether before or after the replies. The beginning given
 * in answers is compared with all texts of the same talk, replies included: 'I have.' finds the
 * message that goes on with the joint behind the wall. The characters have to agree exactly, curly
 * apostrophes too. Names under reactions are looked up in the team, not in the people of the talk.
 */
export type More = {
  /** How the message begins that it answers. */
  answers?: string;
  /** Names of files, see `files.ts`. */
  files?: readonly string[];
  /** The subject of a ticket that is shared with it. */
  ticket?: string;
  /** Who reacted, by the emoji. */
  reactions?: Readonly<Record<string, readonly string[]>>;
  /**
   * Either true or left out, so there is no false to deal with. It is stored as a time instead of
   * a flag: pinnedAt becomes the moment the message was sent, and stays undefined without it. Two
   * pinned messages in one talk therefore carry pinning times in the order they were said. Replies
   * pass through the same function, so one of them could be pinned in the same way.
   */
  pinned?: true;
  /**
   * Stored as editedAt, again with the message's own time, so the edit seems to have happened at
   * the moment of sending. The text in the line is the wording after the edit, and no earlier
   * wording is kept. Neither the place in the order nor the unread numbers change through it.
   */
  edited?: true;
  /**
   * Reaches the database by another way than pinned and edited. writeMessage does not take it out
   * by name, so it stays among the remaining fields and is inserted into messages as urgent with
   * the value true. Renaming it here would therefore change the column that is written. The
   * warning about frost in on-call is the message that uses it.
   */
  urgent?: true;
};

/**
 * One conversation, from which writeTalk makes the conversation, its messages and its members. The
 * kind is not written down but follows from the fields: a channel name makes a channel, otherwise
 * discusses makes a ticket conversation, and otherwise the number of people decides between direct
 * and group. Some channel names are also used as keys in writeDemoChat: on-call, parts-and-vans
 * and apprentices fill the Field work group, and front-desk and apprentices receive the unsent
 * messages. Renaming one of them here means renaming it there, as a missing name drops out of the
 * group without an error.
 */
export type Talk = {
  /** The name of a channel; without one it is a direct or group conversation. */
  channel?: string;
  /** The subject of the ticket that is discussed. */
  discusses?: string;
  /**
   * Becomes the description of the conversation. The channels below have one, while direct, group
   * and ticket conversations leave it out and are written without a description.
   */
  about?: string;
  /**
   * Matters for channels, where it closes them to people who are not in. For addMembers a private
   * channel is not open, so people who are added from_now have the earlier messages hidden there,
   * while in an open channel other members than guests still see them. Among the talks below,
   * accounts is the private one; the others leave the field out.
   */
  private?: boolean;
  /**
   * The first name counts as the one who created the conversation, so the order has a meaning.
   * Each person gets a member row that begins with the first message. Without a channel or a
   * ticket, three or more make a group, while two, or one person writing notes to themselves, make
   * a direct conversation. The list is empty for the ticket talk, and then there is neither a
   * creator nor a member row. Its messages still have authors, because those are looked up in the
   * team and not in this list.
   */
  people: readonly string[];
  /**
   * Sets notify to 'muted' instead of 'all'. The names have to be among people as well, because
   * the setting is read while the member rows are written; a name that stands only here has no
   * effect. Muting changes nothing else: mentions are recorded and unread messages counted as for
   * the others. In apprentices and dispatch one person each has it.
   */
  mutedBy?: readonly string[];
  /** How many of the newest messages these people have not read yet. */
  unread?: Readonly<Record<string, number>>;
  /**
   * The lines need not be in order of time, since inOrder sorts them and then numbers messages and
   * replies together from 1. In boiler-team the line about the gas valve at the depot gets number
   * 21, but its four replies get 22, 23, 27 and 28, because other messages were sent between them.
   * All 32 count towards lastSeq. Within one line the replies do have to stand in order of time,
   * as the last one gives the time of the last reply.
   */
  lines: readonly Line[];
};

/**
 * A function and not a constant, so that workday and minutesAgo are worked out when the demo is
 * written and the talk stays recent. An example of the unread numbers in boiler-team: with 4
 * unread, the first unread message is the one that settles on Thursday, number 29 of 32, so
 * lastReadSeq is 28. The reply from 17 minutes ago is number 28 and falls on the read side.
 * Subjects under ticket and discusses have to match tickets of this team letter for letter, or the
 * card or the link to the ticket is left out.
 */
export const marlowFinchTalk = (): readonly Talk[] => [
  {
    channel: 'boiler-team',
    about: 'Faults, parts and who is nearest',
    people: ['Nora', 'Priya', 'Tomas', 'Ben', 'Jonas', 'Ella', 'Leo', 'Layla'],
    unread: { Priya: 4, Nora: 3, Jonas: 3, Ella: 7, Leo: 2 },
    lines: [
      [
        'Tomas',
        workday(14, '08:05'),
        'Morning all. Service season starts: 38 boilers this month, 11 of them this week.',
        { pinned: true },
      ],
      ['Ben', workday(14, '08:09'), 'I can take the ones north of the river.'],
      [
        'Jonas',
        workday(14, '16:40'),
        'Voss & Partner is done. Pressure was at 0.6. Topped it up and found a weeping joint behind the plinth.',
      ],
      [
        'Leo',
        workday(12, '09:20'),
        'What does F28 mean again? The list in van 2 stops at F25.',
        ['Ben', workday(12, '09:24'), 'No ignition. Gas tap first, then the electrodes, then the valve.'],
        [
          'Jonas',
          workday(12, '09:31'),
          'And when it freezes, the condensate pipe. Nine times out of ten it is that.',
        ],
        ['Leo', workday(12, '10:15'), 'It was the condensate pipe.'],
      ],
      [
        'Nora',
        workday(10, '11:15'),
        'Oakfield School signed the maintenance plan! Four visits a year, the first one in the next holidays.',
      ],
      ['Priya', workday(10, '11:18'), 'Wonderful. I will set up the visits and tell the caretaker.'],
      [
        'Tomas',
        workday(8, '07:55'),
        'Roadworks on Station Road all week. Add ten minutes for everything in Eastbridge.',
      ],
      [
        'Ben',
        workday(7, '15:30'),
        'Mrs Ashworth’s boiler is 17 years old. I told her it will not see many more winters. She would like a quote, no hurry.',
      ],
      ['Nora', workday(7, '15:42'), 'I will write one this week.'],
      [
        'Jonas',
        workday(5, '10:05'),
        'Oakfield, classroom 4: two new valves are in. The radiators at the window still need bleeding, so I am going back.',
        { files: ['radiators.jpg'] },
      ],
      [
        'Priya',
        workday(4, '14:20'),
        'New customers get this before the first visit. Tell me what is missing.',
        { files: ['Before we come.docx'] },
      ],
      [
        'Nora',
        workday(4, '16:05'),
        'My slides for the landlords’ evening. I will present them here first, so that you can stop me.',
        { files: ['Before the first frost.odp'] },
      ],
      [
        'Ella',
        workday(3, '12:10'),
        'Job sheets by Friday noon, please. I had to guess two of them last week.',
        { edited: true },
      ],
      ['Ben', workday(3, '12:31'), 'One of those was mine. Sorry!'],
      [
        'Tomas',
        workday(1, '16:55'),
        'Tomorrow is tight. If you finish early, call me before you drive home.',
      ],
      ['Priya', minutesAgo(69), 'This one first, please.', { ticket: 'No hot water since this morning' }],
      [
        'Ben',
        minutesAgo(68),
        'Mill Lane has F28 again. Who has a gas valve on the van?',
        { files: ['boiler-display.jpg'] },
      ],
      [
        'Jonas',
        minutesAgo(66),
        'I have one, and I am at the depot until half past.',
        ['Ben', minutesAgo(64), 'Perfect. I can be there in ten minutes.'],
        [
          'Tomas',
          minutesAgo(62),
          'Then take the expansion vessel for Oakfield too, please. It is on the shelf by the door.',
        ],
        ['Ben', minutesAgo(39), 'Got both. Valve is the right one.'],
        [
          'Priya',
          minutesAgo(17),
          'Mrs Ashworth asked what to clear away. I told her an arm’s length in front of the boiler.',
        ],
      ],
      [
        'Nora',
        minutesAgo(49),
        'Which day should the vans go in for their service, Thursday afternoon or Friday morning?',
      ],
      ['Jonas', minutesAgo(46), 'Thursday. On Friday I need mine at the school.', { answers: 'Which day' }],
      ['Ben', minutesAgo(45), 'Thursday suits me too.'],
      ['Nora', minutesAgo(14), 'Thursday it is. Thank you!', { reactions: { '👍': ['Priya', 'Ben'] } }],
      ['Tomas', minutesAgo(9), '@Priya Nair I moved Ben’s next job, so Mrs Ashworth gets him first.'],
      ['Tomas', minutesAgo(8), 'The school knows and is fine with the afternoon.'],
      ['Ben', minutesAgo(6), 'On my way to her now.'],
    ],
  },
  {
    channel: 'on-call',
    about: 'Who has the phone at night and at weekends',
    people: ['Nora', 'Priya', 'Tomas', 'Ben', 'Jonas'],
    lines: [
      ['Tomas', workday(9, '17:00'), 'Ben has the phone until Sunday, then Jonas.'],
      [
        'Ben',
        workday(8, '06:50'),
        'One call at 23:40: no heating in the flat above Café Linden. It was the batteries of the thermostat.',
      ],
      ['Nora', workday(8, '07:15'), 'Thank you, Ben. Start at ten today.', { reactions: { '🙏': ['Ben'] } }],
      [
        'Tomas',
        workday(4, '17:05'),
        'Minus four tonight, Jonas. Expect frozen condensate pipes.',
        { urgent: true },
      ],
      [
        'Jonas',
        workday(3, '07:30'),
        'Three calls, three frozen pipes. All solved on the phone, nobody had to drive.',
      ],
      ['Priya', workday(3, '07:34'), 'That is the best kind of night.'],
      ['Tomas', workday(1, '17:02'), 'Next week I take it myself.'],
    ],
  },
  {
    channel: 'parts-and-vans',
    about: 'What is on the shelf, and what is on which van',
    people: ['Nora', 'Priya', 'Tomas', 'Ben', 'Jonas', 'Dana'],
    unread: { Dana: 1 },
    lines: [
      [
        'Priya',
        workday(11, '09:10'),
        'Dana from Kowalski Parts is with us here now, so we can ask her directly. Welcome, Dana!',
      ],
      [
        'Dana',
        workday(11, '09:25'),
        'Hello everyone! What you order before three is with you the next morning.',
      ],
      ['Ben', workday(9, '14:20'), 'The last expansion vessel went to Mill Lane. Can we get four more?'],
      [
        'Dana',
        workday(9, '14:31'),
        'Four, 12 litres each, on tomorrow’s van. Shall I make that a standing order every month?',
      ],
      ['Tomas', workday(9, '14:36'), 'Yes, please.'],
      ['Jonas', workday(6, '08:15'), 'Van 2 needs a new wiper and smells of flux. The wiper is urgent.'],
      ['Tomas', workday(6, '08:40'), 'The wiper is on the passenger seat. For the smell we have windows.'],
      ['Dana', workday(2, '13:05'), 'The thermostats you like are back in stock. I put six aside for you.'],
      ['Ben', workday(1, '15:20'), 'Van 1 is out of 15 mm elbows.'],
    ],
  },
  {
    channel: 'apprentices',
    about: 'Questions are welcome here',
    people: ['Nora', 'Priya', 'Ben', 'Jonas', 'Leo'],
    mutedBy: ['Priya'],
    lines: [
      ['Leo', workday(10, '16:10'), 'How do I see whether a zone valve is open when its label is gone?'],
      [
        'Ben',
        workday(10, '16:22'),
        'Push the lever. If it pushes back, it was closed. If it just flops, it was open already.',
      ],
      ['Leo', workday(10, '16:23'), 'It is in my book now. Thank you!'],
      ['Nora', workday(5, '17:30'), 'Leo passed his first exam with 91 points. Cake tomorrow at eight.'],
      ['Jonas', workday(5, '17:33'), 'Well done, Leo!'],
      ['Ben', workday(5, '17:34'), '91! I had 74, and I am still proud of it.'],
      [
        'Leo',
        workday(1, '15:45'),
        'May I come along to the underfloor heating? I have only seen it in the book.',
      ],
      ['Jonas', workday(1, '16:02'), 'Seven o’clock at the depot. Bring knee pads.'],
    ],
  },
  {
    channel: 'front-desk',
    about: 'Calls, bookings and who rings back',
    people: ['Nora', 'Priya', 'Tomas', 'Ella', 'Layla'],
    lines: [
      [
        'Priya',
        workday(9, '09:05'),
        'New rule, tell me if it is a bad one: whoever picks up the phone writes the ticket. No more yellow notes.',
      ],
      ['Tomas', workday(9, '09:12'), 'I like it. Mine end up in the washing machine.'],
      ['Ella', workday(7, '10:40'), 'Voss & Partner have moved. Invoices go to the new address from now on.'],
      ['Priya', workday(4, '11:50'), 'Somebody in Eastbridge asks whether we look after heat pumps. Do we?'],
      ['Nora', workday(4, '12:05'), 'From spring on. Jonas is booked for the training.'],
      [
        'Tomas',
        workday(2, '09:30'),
        'Martin Grey would like his service in the morning. The dog is friendly.',
      ],
      ['Priya', workday(2, '09:33'), 'Booked. The dog is called Biscuit, which is now in his file.'],
      [
        'Priya',
        minutesAgo(74),
        'Mrs Ashworth has a newborn in the house, so her hot water goes first today.',
      ],
      ['Tomas', minutesAgo(72), 'Moving things around now.'],
    ],
  },
  {
    channel: 'accounts',
    about: 'Invoices, suppliers and the numbers',
    private: true,
    people: ['Nora', 'Priya', 'Ella'],
    lines: [
      ['Ella', workday(12, '10:00'), 'Last month is closed. It was our best one so far.'],
      ['Nora', workday(12, '10:20'), 'That deserves a proper coffee machine.'],
      ['Ella', workday(8, '14:10'), 'Two invoices are more than 30 days late. I am calling both today.'],
      ['Ella', workday(8, '16:45'), 'Both paid. One of them while I was still on the phone.'],
      [
        'Ella',
        workday(2, '11:00'),
        'The new price list, valid from the first of the month.',
        { files: ['Price list.pdf'], pinned: true },
      ],
      [
        'Priya',
        workday(2, '11:20'),
        'Thank you! I will use it for the bathroom quote.',
        { reactions: { '🎉': ['Nora'] } },
      ],
    ],
  },
  {
    discusses: 'Leak under the coffee machine',
    people: [],
    lines: [
      ['Priya', minutesAgo(120), 'Who has been in that kitchen before?'],
      [
        'Ben',
        minutesAgo(117),
        'I have. It is the joint behind the wall, the panel comes off with two screws.',
      ],
      ['Priya', minutesAgo(115), 'Then it is yours. They close at four.', { answers: 'I have.' }],
      ['Ben', minutesAgo(42), 'This is how it looks down there.', { files: ['Under the sink.mp4'] }],
      ['Ben', minutesAgo(41), 'What I found:', { files: ['Voice note, the joint.m4a'] }],
      ['Jonas', minutesAgo(36), 'And from me:', { files: ['Voice note, tomorrow.m4a'] }],
    ],
  },
  {
    people: ['Nora', 'Priya'],
    unread: { Priya: 1 },
    lines: [
      ['Nora', workday(6, '17:20'), 'How was the call with the school?'],
      ['Priya', workday(6, '17:24'), 'Good. They want one person for everything, so I gave them my number.'],
      [
        'Priya',
        workday(1, '13:00'),
        'David Okafor’s quote is nearly ready. The lower shower tray or the standard one?',
      ],
      ['Nora', workday(1, '13:15'), 'The lower one, and show him both prices.'],
      [
        'Nora',
        minutesAgo(12),
        'Could you read the quote once more before it goes out?',
        { files: ['Quote 118 bathroom.pdf'] },
      ],
    ],
  },
  {
    people: ['Priya', 'Ben'],
    lines: [
      ['Ben', workday(3, '16:30'), 'Running late. Is somebody still at the depot?'],
      ['Priya', workday(3, '16:32'), 'Until half past five. I will leave the side door open.'],
      ['Ben', minutesAgo(77), 'Mrs Ashworth just called me herself. Is she on today’s list?'],
      ['Priya', minutesAgo(76), 'She is now.'],
    ],
  },
  {
    people: ['Priya', 'Ella'],
    lines: [
      ['Ella', workday(1, '15:10'), 'Can you send me the hours for the bathroom when you have them?'],
      ['Priya', workday(1, '15:16'), 'You have them before five.'],
    ],
  },
  {
    people: ['Priya', 'Tomas'],
    lines: [
      ['Tomas', workday(2, '08:10'), 'I am at the dentist at three. Could you watch the board for an hour?'],
      ['Priya', workday(2, '08:12'), 'Of course. Good luck!'],
    ],
  },
  {
    people: ['Nora', 'Priya', 'Tomas'],
    lines: [
      ['Nora', workday(3, '18:05'), 'Next month Marlow & Finch turns ten. Ideas for a party?'],
      ['Tomas', workday(3, '18:11'), 'A barbecue at the depot. The vans can wait outside for once.'],
      ['Priya', workday(3, '18:15'), 'I know a baker who makes cakes in the shape of anything.'],
    ],
  },
  {
    people: ['Priya', 'Jonas'],
    lines: [['Jonas', workday(5, '07:40'), 'Door code for the depot: ask me, not the app.']],
  },
  {
    people: ['Priya'],
    lines: [
      [
        'Priya',
        workday(4, '17:45'),
        'Ask Ella about the open invoices. Send Café Linden the maintenance plan.',
      ],
    ],
  },
  {
    people: ['Nora', 'Ben'],
    lines: [
      ['Nora', workday(4, '08:50'), 'Would you show Leo the flue test this week?'],
      ['Ben', workday(4, '09:02'), 'Gladly. He drives.'],
    ],
  },
  {
    people: ['Ben', 'Jonas'],
    unread: { Ben: 1 },
    lines: [
      ['Ben', workday(1, '12:10'), 'Lunch at Café Linden?'],
      ['Jonas', workday(1, '12:12'), 'In twenty minutes. Order me the soup.'],
      ['Jonas', minutesAgo(21), 'Your thermos is still on my van.'],
    ],
  },
];

/**
 * Written with the other team's idOf, so a first name that occurs in both teams is looked up
 * separately in each. In counter the six messages alternate between two people. The third person
 * wrote none of them and has 2 unread, which makes number 5 the first unread and lastReadSeq 4.
 * The one with 1 unread sees numbers 2, 4 and 6 as coming from others, so lastReadSeq is 5. The
 * times fit the other team's talk: the leak is reported there 125 minutes ago and discussed from
 * 120 minutes ago, so both have to be moved together.
 */
export const cafeLindenTalk = (): readonly Talk[] => [
  {
    channel: 'counter',
    about: 'The day at the café',
    people: ['Rosa', 'Mateo', 'Ella'],
    unread: { Ella: 2, Rosa: 1 },
    lines: [
      ['Rosa', workday(6, '16:30'), 'The rhubarb cake was gone by eleven. Two of them tomorrow.'],
      ['Mateo', workday(6, '16:41'), 'Then I start at six. Somebody has to peel it all.'],
      ['Rosa', workday(2, '15:05'), 'From Monday the kitchen stays open until four.'],
      [
        'Mateo',
        minutesAgo(131),
        'There is water under the coffee machine again. I put a bucket there for now.',
      ],
      ['Rosa', minutesAgo(125), 'I wrote to Marlow & Finch. Keep the bucket where it is.'],
      ['Mateo', minutesAgo(33), 'Still dripping, but the coffee is fine.'],
    ],
  },
  {
    channel: 'suppliers',
    about: 'Orders and deliveries',
    people: ['Rosa', 'Mateo', 'Ella'],
    lines: [
      [
        'Mateo',
        workday(5, '13:20'),
        'We need more oat milk than the roastery sends. Twelve a week instead of eight?',
      ],
      ['Rosa', workday(5, '13:48'), 'Twelve. Ella, is that all right with the numbers?'],
      ['Ella', workday(5, '14:30'), 'It pays for itself by Wednesday.'],
    ],
  },
  {
    people: ['Rosa', 'Ella'],
    lines: [
      ['Rosa', workday(3, '10:15'), 'The receipts for this month are in the green folder.'],
      ['Ella', workday(3, '11:40'), 'Found it, under the cake plates.'],
    ],
  },
];
