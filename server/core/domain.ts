import type { IncomingMail } from '#server/domains/mail/public/incoming-mail.ts';
import type { ChatCommand, MessageCards } from '#shared/records/chat.ts';
import type { FoundMeeting, SibboDay } from '#shared/records/sibbo.ts';
import type { WorkCounts } from '#shared/records/team.ts';
import type { TicketHappening } from '#shared/records/ticket-events.ts';
import type { AiSwitches } from '#shared/rules/ai-settings.ts';
import type { LookupData } from '#shared/rules/sibbo-lookups.ts';
import type { NewsKind } from '#shared/vocabulary/notifications.ts';
import type { Account, Member } from './accounts.ts';
import type { SibboActions, SibboLookups } from './assistant.ts';
import type { Sql, TableChanges } from './database.ts';
import type { MessageCard } from './message-card.ts';
import type { Route } from './routes.ts';

/** One area of the server: a folder under `domains/` or `outside/`, whose `index.ts` exports it as `domain`. */
export type Domain = {
  /** The database knows the area's tables by it: it stays as it is. */
  name: string;
  /** Names the areas whose tables or demo data have to be there before its own. */
  after?: readonly string[];
  /**
   * The changes to its tables, oldest first: `{ 'what the change brings': 'create table …' }`. A new one gets a new name
   * at the end. The database remembers the names, so neither a name nor its SQL is edited once it has landed.
   */
  tables?: TableChanges;
  routes?: readonly Route[];
  /** Its records that have an address of their own, `/app/<name>/<id>`, by that name: who reaches one. */
  places?: Readonly<Record<string, (id: string, member: Member) => unknown>>;
  /** Its pages that stand in frames of other websites. */
  pages?: readonly FramedPage[];
  /** Begins what runs by itself (timers, connections) and returns what ends it. */
  start?: () => () => void;
  /** Resolves once nothing is underway that should not be cut off. The server waits a moment for it when it stops. */
  settled?: () => Promise<void>;
  /** Writes its demo data. */
  demo?: () => void;
  /** Adds the files of its demo data, once all of that is written. */
  demoFiles?: () => Promise<void>;

  /**
   * Who reads the files that go with the area's records (see `carryFiles`): a condition on the table `fileCarriers`,
   * whose `carrierId` is the record and whose `placeId` is where it stands.
   */
  readableFiles?: (member: Member) => Sql;
  /** Part of a write: more of a file has come, it is over, or the CRM has a copy. Tells whoever looks at a record with it. */
  tellOfFile?: (fileId: string, arrival: FileArrival | 'over' | 'filed') => void;
  /** Its cards on the messages of team chat, by their names in `MessageCards`. */
  messageCards?: { [Name in keyof MessageCards]?: MessageCard<MessageCards[Name]> };
  /** Part of the write that makes an internal ticket: what its maker wrote begins the team's discussion of it. */
  beginDiscussion?: (maker: Member, ticketId: string, words: { text: string; fileIds: string[] }) => void;
  /** What people run in team chat by typing "/" and the name, which the pages know too (`commands` of `inChat`). */
  chatCommands?: readonly Pick<ChatCommand, 'name' | 'description' | 'usageHint'>[];
  /** The same of a team's own apps, which the server asks. */
  appCommands?: (member: Member) => readonly ChatCommand[];
  /** What Sibbo can find among its records, and what it can propose to do with them: see `assistant.ts`. */
  sibboLookups?: SibboLookups;
  sibboActions?: SibboActions;
  /** What people of the organization handle, in its own words, by membership. */
  personHandles?: (organizationId: string) => ReadonlyMap<string, string>;
  /** Summaries of meetings that wait for the person's approval, for "Your day". */
  waitingSummaries?: (member: Member) => SibboDay['meetings'];
  /** Each meeting in which Sibbo found something, once, for the person to see. */
  foundMeetings?: (member: Member, hits: LookupData<'meetings.search'>['hits']) => FoundMeeting[];
  /** Part of the write that adds a message to team chat, for whoever tells others of it. */
  takeMessage?: (message: MessageNews) => void;
  /** Part of the write in which something happens that people want to hear of: see `notify`. */
  takeNews?: (news: News) => void;
  /** What the records are called that its news tell of, by the kind of the news; undefined for whoever may not read one. */
  newsTitles?: { readonly [Kind in NewsKind]?: (recordId: string, reader: Member) => string | undefined };
  /** To which address an invitation was mailed that somebody can still accept: whoever brings it reads what comes there. */
  invitedAddress?: (token: string) => string | undefined;
  /** How much news the person has not read, for the number beside "My work". */
  unreadNews?: (member: Member) => number;
  /** Part of the write in which people come to a call or leave it, put it on hold or take it back, and in which it ends. */
  callChanged?: (callId: string) => void;
  /** A page of the person has begun to listen. Tells what cannot wait until something changes, such as a call that rings. */
  greet?: (person: Account) => void;
  /** Part of a write: the person has read a conversation, without its threads, up to this message. */
  readMessages?: (reader: Pick<Member, 'membershipId'>, conversationId: string, seq: number) => void;
  /**
   * Part of the write in which something happens to a ticket, for whoever tells others of it. The ticket's own columns may still
   * change in this write.
   */
  takeTicketEvent?: (event: TicketNews) => void;
  /** Part of the write in which the visitor of a live chat begins it or writes: for whoever answers by itself. */
  takeVisitorWords?: (words: VisitorWords) => void;
  /** Part of a write: there is something new for the visitor of a live chat to read. */
  tellVisitor?: (ticketId: string) => void;
  /** Part of the write in which the team answers a customer of one of the maker's other apps. */
  answeredInProduct?: (ticketId: string, ticketMessageId: string) => void;
  /** Part of the write in which the CRM is connected, also with a new key. */
  crmConnected?: (organizationId: string) => void;
  /** Part of a write: a ticket's page or row shows something else than before. */
  ticketChanged?: (ticketId: string) => void;
  /** Part of the write in which a sorting rule wants it: chooses a category and a priority, where the ticket has none. */
  fileTicket?: (ticket: { organizationId: string; ticketId: string }) => void;
  /** Part of the write that puts an e-mail of a customer on its ticket. `byMachine`: nobody typed it. */
  customerWrote?: (ticketId: string, byMachine: boolean) => void;
  /**
   * Part of the write that makes a ticket of what a customer wrote: no rule, mailbox or turn gave it to anybody, and nobody wants
   * to pick it up by hand.
   */
  nobodyTook?: (ticket: { organizationId: string; ticketId: string }) => void;
  /** Part of the write in which somebody turns what Halvo Qimo does for the team on or off: the switches that they turned. */
  qimoSwitched?: (organizationId: string, switches: Readonly<AiSwitches>) => void;
  /** Part of the write that takes an e-mail in: what becomes of it, or of the message that it reports on. */
  takeMail?: (mail: IncomingMail) => void;
  /**
   * What an organization gets of the area when it takes its data along: a statement for each sheet, by the sheet's name, with
   * no more than the Owner who asks for it can read in the app. Where a column is called `fileId`, the sheet tells where
   * that file lies.
   */
  exports?: Readonly<Record<string, (reader: Member) => Sql>>;
  /**
   * Its tables of which nothing is taken along: passwords, keys and links, what people keep for themselves, and what only
   * the server works with. Each table stands here or in a statement above.
   */
  notExported?: readonly string[];
  /** What the area does when something ends that it knows of. Each is part of the write that ends it. */
  atEnd?: { [Ending in keyof Endings]?: (what: Endings[Ending]) => void };
  /** Work that people leave behind when they leave the team, and that somebody else can take over. */
  leftWork?: { [Kind in keyof WorkCounts]?: LeftWork };
  /** Part of the write in which that happens: where the leaver is still named for work to come, the successor is from now on. */
  atHandOver?: (over: HandOver) => void;
  /** Part of the write in which somebody who had left comes back: what others went on with is not theirs any more. */
  atReturn?: (who: Returning) => void;
};

/** A page with an entry of its own, beside the application. */
type FramedPage = {
  path: `/${string}`;
  /** The built page, such as `visitors.html`. */
  file: string;
  /** The origins of those who may hold it in a frame, besides our own pages. `*`: every website. */
  holders: (path: Readonly<Record<string, string>>) => readonly string[];
};

export type TicketNews = TicketHappening & {
  organizationId: string;
  ticketId: string;
  at: string;
  /** The member who did it; null for what the system or a rule did. */
  actorId: string | null;
};

export type MessageNews = {
  id: string;
  organizationId: string;
  conversationId: string;
  /** The connected app that posted it. */
  appId: string | undefined;
};

export type VisitorWords = {
  organizationId: string;
  ticketId: string;
  messageId: string;
  text: string;
  /** The chat begins with them. */
  first: boolean;
};

export type LeftWork = {
  /** Part of the write in which somebody leaves: the ids of what is to wait for whoever takes their seat. */
  leave: (membershipId: string) => readonly string[];
  /** Whether one of them still waits: a condition on the table `leftWork`, whose `recordId` is the record. */
  waits: Sql;
  /** Part of a write: gives them to the successor. Answers those that they have now. */
  handOver: (recordIds: readonly string[], over: HandOver) => readonly string[];
};

/** `by`: the colleague who chose the successor. */
export type HandOver = { leaverId: string; successorId: string; by: Member };

/** `leftAt`: when they had left. */
export type Returning = { membershipId: string; guest: boolean; leftAt: string };

export type FileArrival = { state: 'arriving' | 'ready' | 'failed'; received: number };

export type News = {
  organizationId: string;
  /** Whom it concerns, by membership. Whoever stands under several kinds hears of it once, as the first of them. */
  to: { readonly [Kind in NewsKind]?: readonly string[] };
  /** They want to be told of every message there: they get a push, and no notification that waits for them. */
  following?: readonly string[];
  /** Who caused it, and knows. */
  actorId?: string | null;
  messageId?: string;
  ticketId?: string;
  mailboxId?: string;
  /** A record of the area that tells it, such as a weekly check-in: see `newsTitles`. */
  recordId?: string;
  /** The call that rings. */
  callId?: string;
  /** It also comes through quiet hours and pauses. */
  urgent?: boolean;
  /** It waits among their notifications and taps nobody on the shoulder: they were told of others just now. */
  silent?: boolean;
};

export type Endings = {
  /** Somebody has left an organization. Their membership's row stays, and with it all that is theirs. */
  membership: { organizationId: string; membershipId: string };
  /** Somebody on the team has another role, and may do less. Or more: whoever hears of it looks. */
  role: { organizationId: string; membershipId: string };
  /**
   * Somebody deletes an organization. Nobody is in it any more, and a month later its records are erased. What lets anybody
   * in without being on the team ends now: links, keys, invitations. Nothing that waits is sent or done.
   */
  organization: { organizationId: string };
  /** Some people do not see the tickets of a mailbox any more. */
  mailboxAccess: { mailboxId: string };
  /** Some people do not read a conversation any more. `closed`: it was an open channel, and is a private one now. */
  conversationAccess: { conversationId: string; closed?: true };
  /** A ticket is about to be erased. The database removes what refers to it; files have to be let go. */
  ticket: { ticketId: string };
  /** Somebody erases one e-mail for good, with its files. */
  email: { ticketMessageId: string };
  /** A presentation is over. */
  presentation: { presentationId: string };
  /** Somebody deletes a message of team chat. Its place in the conversation stays. */
  chatMessage: { messageId: string; deletedById: string };
  /** A request in team chat has its final answer: approved, declined or cancelled. */
  approval: { organizationId: string; approvalId: string };
  /** The CRM is not connected any more, or another one is. */
  crmLink: { organizationId: string };
  /** Somebody has a ticket that nobody had: it is new to nobody any more. */
  newTicket: { ticketId: string };
};

/** Puts every area behind those that it comes after. */
export function inOrder(domains: readonly Domain[]): Domain[] {
  const byName = new Map(domains.map((domain) => [domain.name, domain]));
  if (byName.size < domains.length) throw new Error('Two areas of the server have the same name.');
  const ordered = new Set<Domain>();
  const add = (domain: Domain, waiting: readonly string[]) => {
    if (ordered.has(domain)) return;
    const road = [...waiting, domain.name];
    if (waiting.includes(domain.name)) throw new Error(`Each comes after the next: ${road.join(', ')}.`);
    for (const name of domain.after ?? []) {
      const earlier = byName.get(name);
      if (!earlier) {
        const names = [...byName.keys()].join(', ');
        throw new Error(`${domain.name} comes after ${name}, which no area is called. There are: ${names}.`);
      }
      add(earlier, road);
    }
    ordered.add(domain);
  };
  for (const domain of domains) add(domain, []);
  return [...ordered];
}
