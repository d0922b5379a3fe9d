/**
 * All tables as they are now. A column with a question mark may be left out of a new row; what is `never` written follows from
 * the others. "→ users" refers to a row of `users`.
 *
 * Nobody edits this file. Once an area's `tables` have changed, or where two changes met, this writes it anew:
 *
 *     npm run unit -- core/tables -u
 */
export type Tables = {
  accountPasswords: {
    password: string; // its salt and its hash
    temporaryUntil?: string | null; // null once their person has chosen one
    userId: string; // → users
  };
  /** who got one, and when last */
  acknowledged: {
    address: string;
    at: string;
    mailboxId: string; // → mailboxes
  };
  apiKeys: {
    access: string; // read, write
    createdAt: string;
    hint: string; // how it ends
    id: string;
    lastUsedAt?: string | null;
    membershipId: string; // → memberships
    name: string;
    organizationId: string; // → organizations
    secretHash: string;
  };
  apiRequests: {
    organizationId: string; // → organizations
    request: string; // whose, where and under which client key, as a hash
    words: string; // their hash
  };
  /** whose new messages the app hears of */
  appChannels: {
    appId: string; // → apps
    conversationId: string; // → conversations
    organizationId: string; // → organizations
  };
  appCommands: {
    appId: string; // → apps
    description: string;
    id: string;
    name: string; // without "/"
    organizationId: string; // → organizations
    url: string;
    usageHint?: string | null;
  };
  /** addresses that post into a channel */
  appWebhooks: {
    appId: string; // → apps
    conversationId: string; // → conversations
    createdAt: string;
    id: string;
    lastUsedAt?: string | null;
    organizationId: string; // → organizations
    secretHash: string;
  };
  approvalEvents: {
    actorId?: string | null; // → memberships
    approvalId: string; // → approvals
    at: string;
    kind: string;
    organizationId: string; // → organizations
    reason?: string | null;
    rowKey?: number;
  };
  /** the organization's own */
  approvalTypes: {
    approverIds: string; // as JSON
    archivedAt?: string | null;
    attachments: number;
    fields: string; // as JSON
    id: string;
    name: string;
    organizationId: string; // → organizations
    rowKey?: number;
    rule: string;
  };
  approvals: {
    createdAt: string; // no two of an organization at once: pages of the record go on from it
    decidedAt?: string | null;
    fields: string; // filled in, as JSON
    id: string; // → messages
    organizationId: string; // → organizations
    requesterId: string; // → memberships
    revision?: number;
    rule: string;
    state?: string;
    suggestedById?: string | null; // → memberships
    suggestedFrom?: string | null;
    suggestedNote?: string | null;
    suggestedTo?: string | null;
    title: string;
    typeId?: string | null; // → approvalTypes
    typeKind: string;
    typeName: string;
    version?: number;
  };
  approvers: {
    answer?: string | null; // approved, declined, changes, dates
    answeredAt?: string | null;
    approvalId: string; // → approvals
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    place?: number;
    reason?: string | null;
  };
  apps: {
    createdAt: string;
    createdById?: string | null; // → memberships
    description?: string | null;
    events?: string; // as JSON
    eventsUrl?: string | null;
    id: string;
    name: string;
    organizationId: string; // → organizations
    sealedSecret: string; // signs what the app is sent
  };
  /** never what they said */
  askOutcomes: {
    at: string;
    id: string;
    kind: string;
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    outcome?: string | null; // as JSON, from the page
  };
  /** the last answer to the offer */
  assignOffers: {
    answer: string;
    at: string;
    organizationId: string; // → organizations
  };
  attachments: {
    fileId?: string | null; // → files: null when it was not kept
    inline?: number;
    messageId: string; // → ticketMessages
    name: string;
    note?: string | null; // why it was not kept
    position?: number;
    size: number;
  };
  autoDraftDays: {
    day: string;
    drafts: number;
    organizationId: string; // → organizations
  };
  /** what has come, so that it counts once */
  boardBatches: {
    at: string;
    key: string;
    personId: string; // → boardPeople
    seq: number;
  };
  boardCrmTaskLinks: {
    boardId: string; // → boards
    crmTaskId: string; // the CRM's
    id: string; // of the note
  };
  /** what people without an account type or open */
  boardEntrances: {
    boardId: string; // → boards
    expiresAt?: string | null;
    hash: string;
    kind: string; // code, link
    sealed: string; // since the hosts see it again
  };
  boardItems: {
    boardId: string; // → boards
    changedAfter?: number; // the board's change before its own last one
    deleted: number;
    groupId?: string | null;
    id: string;
    item: string; // BoardItem as JSON, sent as it stands
    kind: string;
    pageId: string;
  };
  boardKeys: {
    hash: string; // the key itself is never stored
    personId: string; // → boardPeople
    sessionId?: string | null; // → sessions
  };
  /** notes that stand for tickets */
  boardLinks: {
    boardId: string; // → boards
    id: string; // of the note
    ticketId: string; // → tickets
  };
  boardPages: {
    boardId: string; // → boards
    id: string;
    position: number;
    title: string;
  };
  boardPeople: {
    boardId: string; // → boards
    broughtById?: string | null; // → memberships
    colour: number;
    id: string;
    kind: string;
    membershipId?: string | null; // → memberships: null for visitors
    name?: string | null; // of visitors
    removedAt?: string | null;
    role: string;
    roleForReader?: number; // a host chose it for somebody who only reads
  };
  boardTaskLinks: {
    boardId: string; // → boards
    id: string; // of the note
    taskId: string; // → tasks
  };
  boards: {
    bytes?: number; // of its items, deleted ones too
    createdAt: string;
    draftOf?: string | null; // → memberships
    finishTo?: string | null; // → conversations
    finishedAt?: string | null;
    finishedById?: string | null; // → memberships: null: by itself
    format: string;
    fromChat?: number; // the assistant laid it out from one
    fromMeeting?: number;
    id: string;
    madeBy?: string | null; // the request that made it
    organizationId: string; // → organizations
    pdf?: string | null; // due, posted, no_room, no_place; null: nobody wants one
    pdfById?: string | null; // → memberships: in whose name it goes
    pdfForGuests?: number; // that person knows that guests see its numbers
    sample?: number;
    seq?: number; // number of the last change
    settings?: string; // what differs from BOARD_DEFAULTS, as JSON
    timerEndsAt?: string | null;
    title: string;
    updatedAt: string;
  };
  bugReports: {
    clientKey: string;
    createdAt: string;
    device: string;
    id: string;
    membershipId?: string | null; // → memberships
    number?: number; // by which people and makers speak of it
    organizationId: string; // → organizations
    platform: string;
    screen: string;
    screenshotId?: string | null; // → files
    text: string;
    topic?: string | null;
    version: string;
    withScreenshot: number; // one was announced; it comes after the report
  };
  /** for a while, for pages that never got them */
  bulkAnswers: {
    answer: string; // as JSON
    at: string;
    clientKey: string;
    membershipId: string; // → memberships
  };
  businessProfiles: {
    organizationId: string; // → organizations
    profile: string; // as JSON
    updatedAt: string;
  };
  calendars: {
    account: string; // its address
    at: string;
    consentId: string; // → consents
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    problem?: string | null; // why it has to be connected again
    provider: string; // google, microsoft
  };
  /** pages of this server that listen there in people's place */
  callAssistants: {
    callId: string; // → calls
    gone?: string | null; // left
    id?: number;
    keyHash: string;
  };
  /** each time that a device comes to a call */
  callDevices: {
    callId: string; // → calls
    gone?: string | null; // why it is not in the call any more: moved, left
    id?: number; // who comes later has a higher one
    keyHash: string; // the key itself is never stored
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    sessionId: string; // → sessions
    sound?: string | null; // what it last told of its sound and its video, as JSON
    video?: string | null;
  };
  /** everyone who was rung or came */
  callMembers: {
    addedById?: string | null; // → memberships: who rang them, where that was not who began
    callId: string; // → calls
    held?: number;
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    ringsUntil?: string | null;
    state: string;
  };
  calls: {
    answeredAt?: string | null;
    changes?: number; // how often it has changed
    conversationId: string; // → conversations
    endedAt?: string | null;
    id: string;
    mergedIntoId?: string | null; // → calls
    organizationId: string; // → organizations
    presenting?: string | null; // CallPresenting as JSON
    quietSince?: string | null; // since when nobody rings and nobody talks with anybody
    reason?: string | null;
    startedAt: string;
    startedById?: string | null; // → memberships
    talking?: number; // how many are in it
  };
  categories: {
    color: string;
    id: string;
    name: string;
    organizationId: string; // → organizations
    position: number;
  };
  /** the index does not know them as they are now */
  changedFiles: {
    rowKey?: number;
  };
  channelGroups: {
    id: string;
    membershipId: string; // → memberships
    name: string;
    organizationId: string; // → organizations
    position: number;
  };
  chatDrafts: {
    conversationId: string; // → conversations
    draftKey?: string | null;
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    parentId?: string; // empty outside of threads
    sessionId?: string | null;
    text: string;
    updatedAt: string;
  };
  chatFlows: {
    organizationId: string; // → organizations
    savedAt: string;
    tree: string; // as JSON
    version?: number;
  };
  chatKnowledge: {
    body: string;
    id: string;
    kind: string; // qa, price
    organizationId: string; // → organizations
    position: number;
    price?: string | null;
    title: string;
  };
  chatReactions: {
    at: string;
    emoji: string; // as it is compared
    membershipId: string; // → memberships
    messageId: string; // → messages
    organizationId: string; // → organizations
    rowKey?: number;
    written: string; // as the person's device wrote it
  };
  chatTalks: {
    answers?: number;
    organizationId: string; // → organizations
    over?: number; // a person goes on
    owes?: string | null; // the message that it still has to answer
    stepId?: string | null; // whose answer is awaited; null once the steps are over
    ticketId: string; // → tickets
    version?: number | null; // of the steps with which the chat began; 0: those for closed hours
  };
  checkinMoves: {
    checkinId: string; // → checkins
    id: string;
    kind: string; // reply, look, task
    place: number;
    state?: string; // done, dismissed
    text: string;
    ticketId?: string | null; // → tickets
  };
  checkins: {
    createdAt: string;
    id: string;
    organizationId: string; // → organizations
    problem?: string | null;
    readyAt?: string | null;
    requestedById?: string | null; // → memberships
    status: string; // writing, ready, failed
    summary?: string;
    title?: string;
    trigger: string; // weekly, asked
    week: string; // its first day
    workId?: string | null;
  };
  /** each person clears their own bar */
  clearedCodes: {
    codeId: string; // → oneTimeCodes
    membershipId: string; // → memberships
  };
  codePreferences: {
    eraseOnClear: number;
    membershipId: string; // → memberships
  };
  /** the app may still answer for a while */
  commandRuns: {
    answer?: string | null; // as JSON: what the person was told
    appId: string; // → apps
    at: string;
    clientKey?: string | null; // a command that comes twice is run once
    conversationId: string; // → conversations
    id: string;
    lateAnswers?: number;
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    parentId?: string | null;
    secretHash: string;
  };
  consents: {
    account: string; // its address, in lower case
    at: string;
    id: string;
    organizationId: string; // → organizations
    provider: string; // google, microsoft
    scopes: string; // what was allowed, with spaces between
    sealed: string; // the token for which the provider gives others
  };
  conversationMembers: {
    conversationId: string; // → conversations
    handedOver?: number; // given to them to read, not to write in
    hiddenSeq?: number; // messages up to here are from before their time
    joinedAt: string;
    lastReadSeq?: number;
    membershipId: string; // → memberships
    notify?: string;
    organizationId: string; // → organizations
  };
  conversations: {
    announceJoins?: number;
    archived?: number;
    createdAt: string;
    createdById?: string | null; // → memberships
    description?: string | null;
    emailAddress?: string | null;
    id: string;
    kind: string; // channel, group, direct, ticket
    lastMessageAt?: string | null;
    lastSeq?: number;
    name?: string | null; // of a channel; the others are named after their people
    notifyLevel?: string | null; // the level for everyone: all or mentions
    notifyLocked?: number; // people may not choose another one
    organizationId: string; // → organizations
    private?: number; // a channel that only its members see
    ticketId?: string | null; // → tickets: of a ticket's discussion
  };
  /** of clients to quotes; one that comes again is the same one */
  crmAnswers: {
    at: string;
    id: string; // there
    organizationId: string; // → organizations
    ticketId: string;
  };
  /** records that chat messages show */
  crmCards: {
    card: string; // as JSON
    id: string;
    organizationId: string; // → organizations
  };
  /** e-mails that it has made ready */
  crmEmails: {
    email: string; // as JSON
    id: string; // there
    messageId?: string | null; // with which it was sent
    organizationId: string; // → organizations
    ticketId?: string | null; // → tickets
    told?: string | null; // what became of it, as the CRM was told last: sent, failed, cancelled
  };
  /** files whose copies were put there */
  crmFilings: {
    at: string;
    byId?: string | null; // → memberships
    clientId: string;
    clientKey?: string | null; // a filing that comes again is the same one
    fileId: string; // → fileRecords
    organizationId: string; // → organizations
  };
  crmLinks: {
    connectedAt: string;
    crmOrganizationId: string;
    currency?: string | null; // as it told it last
    id: string; // of this connection: what waits for the CRM is known by it
    keyHash: string; // by which the CRM is known when it asks us
    lastError?: string | null; // why it does not work, in a sentence; null while it does
    organizationId: string; // → organizations
    organizationName: string; // there
    sealedKey: string;
    url: string; // the CRM's origin
  };
  /** which clients have the address of a customer */
  crmLookups: {
    at: string;
    clients: string; // their ids, names and pages, as JSON
    email: string;
    organizationId: string; // → organizations
  };
  /** those of which the CRM keeps a summary */
  crmTickets: {
    organizationId: string; // → organizations
    ticketId: string; // → tickets
  };
  /** the best tenth */
  crmTopClients: {
    clientId: string;
    organizationId: string; // → organizations
  };
  emailDrafts: {
    basis?: string | null; // the save that this one changed
    content: string; // as JSON
    id: string;
    mailboxId?: string | null; // → mailboxes: whoever sends from it goes on with the draft
    organizationId: string; // → organizations
    updatedAt: string;
    updatedById?: string | null; // → memberships
  };
  /** in place of files that are too large for their e-mail */
  emailFileLinks: {
    expiresAt: string;
    key: string;
    ticketMessageId: string; // → ticketMessages
    withdrawn?: number;
  };
  /** the ticket messages that mail servers know */
  emails: {
    alias?: number;
    mailboxId: string; // → mailboxes
    messageId: string; // their Message-ID, without the angle brackets
    organizationId: string; // → organizations
    ticketMessageId: string; // → ticketMessages
  };
  engineUse: {
    month: string;
    organizationId: string; // → organizations
    tokens: number;
  };
  engineWork: {
    data: string; // as JSON
    doneAt?: string | null; // then its result stays for a while, in case that the page never got it
    failures?: number;
    id: string;
    key?: string | null; // by which whoever asks again finds it
    membershipId?: string | null; // → memberships: for whom; null: for the team
    notBefore?: string | null;
    organizationId: string; // → organizations
    result?: string | null; // as JSON
    waitedFor: number; // a page waits for the answer
    work: string;
  };
  exports: {
    createdAt: string;
    expiresAt?: string | null;
    fileCount?: number | null;
    id: string; // also the name of its ZIP
    membershipId: string; // → memberships: for whom it is
    organizationId: string; // → organizations
    removedAt?: string | null; // its ZIP is gone; it still counts for its day
    sizeBytes?: number | null;
    skippedCount?: number | null;
    status?: string; // queued, running, failed, ready
    tries?: number;
  };
  /** files that still come in pieces */
  fileArrivals: {
    changedAt: string;
    failed?: number; // the rest will not come
    fileId: string; // → files
    membershipId: string; // → memberships: who sends it
    organizationId: string; // → organizations
    pieces: number; // how many are here
    quiet?: number; // nothing comes at the moment
    received: number; // bytes
  };
  /** what it can be read with */
  fileCarriers: {
    area: string; // the record's, which says who reads the file
    carrierId: string; // the record that the file goes with
    fileId: string; // → fileRecords
    organizationId: string; // → organizations
    placeId: string; // where the record stands: its ticket, its conversation
  };
  /** what programs make; the result is in filePictures */
  fileCopies: {
    askedAt: string;
    copy: string; // film, pdf
    fileId: string; // → fileRecords
    state: string; // waiting, ready, failed
    tries?: number;
  };
  fileParts: {
    parts?: string | null;
    rowid?: number;
  };
  /** how it is shown: pictures written anew by us */
  filePictures: {
    fileId: string; // → fileRecords
    pictureId: string; // a stored file of its own
    size: string; // thumbnail, view, full
  };
  /** the stored files that people can open */
  fileRecords: {
    crmUrl?: string | null; // where it lies there
    id: string; // → files
    organizationId: string; // → organizations
    pages?: number | null; // null: one, or no scan
    picturesDue?: number; // they were not made yet
    releasedAt?: string | null; // when something that carried it last let go of it
    scan?: string;
    spoken?: string | null;
    uploadedById?: string | null; // → memberships: null: it came with an e-mail
  };
  files: {
    createdAt: string;
    id: string;
    name: string;
    organizationId: string; // → organizations
    size: number;
  };
  /** what is inside of films and sounds */
  films: {
    durationMs?: number | null;
    fileId: string; // → fileRecords
    format: string; // the container, as ffmpeg calls it; empty: it is none
    hasPictures: number; // it is more than a sound
    needsCopy: number; // browsers do not play it as it is
  };
  /** files that went with an e-mail or a chat message */
  foundFiles: {
    fileId: string; // → fileRecords
    pictureText?: string; // the same, read from pictures and scans
    pictureWords?: string;
    rowKey?: number; // by which the index knows it
    text?: string; // what stands in it
    words?: string;
  };
  gameRatings: {
    kind: string;
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    rating: number;
  };
  gameTallies: {
    draws?: number;
    kind: string;
    losses?: number;
    membershipId: string; // → memberships
    month: string; // in which the games ended, by the organization's clocks: 2026-11
    organizationId: string; // → organizations
    wins?: number;
  };
  games: {
    finishedAt?: string | null;
    hostId: string; // → memberships
    id: string; // → messages
    kind: string;
    moveCount?: number;
    openInvite: number; // whoever reads the message may take it
    opponentId?: string | null; // → memberships
    organizationId: string; // → organizations
    outcome?: string | null;
    position: string; // as JSON, in the form of its kind
    reason?: string | null;
    rematchId?: string | null; // → games
    state?: string; // invited, playing, finished
    version?: number;
    winner?: number | null;
  };
  groupGames: {
    endsAt?: string | null; // when the phase ends
    hostId: string; // → memberships
    id: string; // → messages
    kind: string;
    life?: string; // open, playing, finished
    options: string; // as JSON
    organizationId: string; // → organizations
    outcome?: string | null;
    phase?: string;
    phaseCount?: number;
    phaseVersion?: number; // the version with which the phase began
    players: string; // membership ids in the order of joining, as JSON
    state?: string | null; // as JSON, in the form of its kind; null before it begins
    version?: number;
  };
  groupedChannels: {
    conversationId: string; // → conversations
    groupId: string; // → channelGroups
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    position: number;
  };
  habitLooks: {
    at: string;
    organizationId: string; // → organizations
  };
  habits: {
    actions: string; // of the rule, as JSON
    answeredAt?: string | null;
    id: string;
    organizationId: string; // → organizations
    seenAt: string; // when people were last seen doing it
    sender: string;
    state?: string; // accepted, not_now, never
    text: string;
    toldAt?: string | null;
  };
  /** the last one of each person who left */
  handOvers: {
    at: string;
    counts: string; // what the successor got, as JSON
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    toId?: string | null; // → memberships
  };
  helpSessions: {
    app?: string | null;
    chatKey?: string | null; // to that chat, sealed
    chatKeyHash?: string | null; // of what takes its place there once Halvo Support has the talk
    didntWork?: number;
    email: string;
    id: string;
    keyHash?: string | null; // of what the visitor's page keeps
    lastAt: string;
    membershipId?: string | null; // → memberships: null: a visitor of the public help page
    name: string;
    organizationId?: string | null; // → organizations
    page?: string | null; // of the website that they came from
    ticketId?: string | null; // → tickets: at Halvo Support
  };
  helpTurns: {
    answersTo?: string | null; // the answer that did not help
    at: string;
    cited?: string; // slugs of articles, as JSON
    clientKey?: string | null; // a question sent twice is asked once
    id: string;
    role: string; // person, assistant
    route?: string;
    rowKey?: number;
    sessionId: string; // → helpSessions
    shots?: string;
    text: string;
  };
  inboxWhose: {
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    people: string; // ids of memberships, as JSON
    unassigned: number;
    whose: string;
  };
  invitations: {
    acceptedById?: string | null; // → users
    createdAt: string;
    email: string; // in lower case
    expiresAt: string;
    guest?: number;
    history: string; // from_now, all
    id: string;
    invitedById?: string | null; // → memberships
    organizationId: string; // → organizations
    role?: string;
    tokenHash: string; // of what stands in the newest link
  };
  invitedChannels: {
    conversationId: string; // → conversations
    hiddenSeq: number; // messages up to here are from before the invitation
    invitationId: string; // → invitations
    organizationId: string; // → organizations
  };
  jobs: {
    at: string;
    data: string; // as JSON
    failures?: number;
    id?: number;
    job: string;
    wait?: number | null; // in ms, whatever the clock says meanwhile; null: it waits for its time
  };
  /** passed on to us while the mailbox was paused */
  keptMails: {
    at: string;
    id?: number;
    mailboxId: string; // → mailboxes
    source: Uint8Array;
  };
  ladderResults: {
    day: string;
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    steps: number;
  };
  /** for the person alone, until they put it away */
  lateAnswers: {
    app: string; // its name
    at: string;
    conversationId: string; // → conversations
    id: string;
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    parentId?: string | null;
    text: string;
  };
  leftWork: {
    kind: string; // as in WorkCounts
    membershipId: string; // → memberships: who left
    organizationId: string; // → organizations
    recordId: string; // of the area that has this kind
  };
  /** each time that a device begins to listen; the latest one counts */
  listeningSessions: {
    endedAt?: string | null;
    id?: number;
    meetingId: string; // → meetings
    seenAt?: string | null; // others tell themselves what they have heard
    session: string;
    startedAt: string;
  };
  listenings: {
    awaitsWord?: number; // everybody has to hear that it listens, before it does
    callId?: string | null; // → calls
    listen: string; // app: the host's own device; server
    meetingId: string; // → meetings
    pageHash?: string | null; // of the key of its page, until that has sent everything
    presentationId?: string | null; // → presentations
    quietSince?: string | null; // whoever listens has told that it has stopped
  };
  liveChatSettings: {
    bubbleLogo?: Uint8Array | null; // a small PNG
    changed?: string; // the settings that were changed, as JSON
    logo?: Uint8Array | null; // a WebP
    logoId?: string | null; // changes with the logo
    organizationId: string; // → organizations
    widgetId: string; // stands in the website's source
  };
  /** of which the customer gets only a link */
  lockedEmails: {
    days: number; // how long the link works, from when the e-mail goes
    expiresAt: string;
    key: string;
    openedAt?: string | null;
    password: string; // hashed
    subject: string;
    ticketMessageId: string; // → ticketMessages
    withdrawn?: number;
    wrong?: number; // passwords since the last right one
  };
  logos: {
    at: string;
    content: Uint8Array;
    endedAt?: string | null; // since then another one is shown, or none
    height: number;
    id: string;
    organizationId: string; // → organizations
    type: string; // png, jpeg
    width: number;
  };
  mailPasswords: {
    mailboxId: string; // → mailboxes
    refusedAt?: string | null; // when its mail server refused it
    sealed: string;
    way: string; // imap, smtp
  };
  /** how far the inbox on the mail server has been read */
  mailPlaces: {
    broughtUid?: number | null; // what came before is here from this number on; null: none of it
    folder: string; // inbox, sent
    lastUid: number;
    mailboxId: string; // → mailboxes
    olderUid?: number | null; // the first number that was free then; null: only the times tell
    since: string; // what came before is not ours, unless somebody brings it in
    uidValidity: string; // another one when the server has numbered the e-mails anew
  };
  mailboxPeople: {
    mailboxId: string; // → mailboxes
    membershipId: string; // → memberships
    organizationId: string; // → organizations
  };
  /** of those who need an approval */
  mailboxRequests: {
    access: string; // what they asked for
    approvedAt?: string | null;
    declined?: number;
    mailboxId: string; // → mailboxes
    organizationId: string; // → organizations
    pausedForLeaver?: number;
    people: string; // besides them, as JSON
    reason?: string | null; // why
    requestedAt: string;
    requestedById: string; // → memberships
  };
  mailboxes: {
    access?: string; // chosen: only the people below see its tickets
    acknowledgement?: string | null; // as JSON
    addedById?: string | null; // → memberships
    address: string; // in lower case
    assignment?: string | null; // as JSON; null: as the organization has it
    connection?: string;
    consentId?: string | null; // → consents
    createdAt: string;
    forwardTo?: string | null; // where the provider of its mail passes it on to us
    fromSettings?: number;
    housekeeping?: string | null; // as JSON: what differs from the usual
    id: string;
    imap?: string | null; // server settings as JSON, never with a password
    inbound?: string; // imap, forwarding
    lastCheckedAt?: string | null;
    lastError?: string | null;
    lastReceivedAt?: string | null;
    maxEmailBytes?: number | null;
    name: string;
    organizationId: string; // → organizations
    quota?: string | null; // as JSON, as the mail server tells it
    removedAt?: string | null; // its tickets stay, and so does who sees them
    signature?: string | null;
    smtp?: string | null;
    status?: string; // working, failing, paused, pending_approval
  };
  /** what was said */
  meetingLines: {
    at: string; // when it was said
    label: string; // Speaker, Speaker 2
    meetingId: string; // → meetings
    passage?: number | null;
    personId?: string | null; // → memberships
    pieceSeq: number;
    sample?: number;
    seq?: number; // its name in the meeting; later ones may have been said before it
    text: string;
    toAt?: string | null; // when its words ended
  };
  meetingMinutes: {
    meetingId: string; // they count also when the meeting is gone
    minutes: number;
    month: string;
    organizationId: string; // → organizations
  };
  /** what Sibbo writes while it listens */
  meetingNotes: {
    at: string;
    clientKey?: string | null;
    label: string;
    lineSeq?: number | null;
    meetingId: string; // → meetings
    n?: number;
    sample?: number;
    text: string;
  };
  meetingPauses: {
    byItself?: number; // its device stopped; others may have gone on
    fromAt: string;
    meetingId: string; // → meetings
    noticedAt?: string | null; // nobody listened any more, and it was known only then: what was heard before counts
    pausedById: string;
    pausedOn?: string | null; // where that records it
    pausedVia: string; // button, voice
    resumedById?: string | null;
    resumedVia?: string | null;
    rowKey?: number;
    toAt?: string | null;
  };
  /** its sound, in the pieces in which it came */
  meetingPieces: {
    cameAt?: string | null; // missing in those of an earlier version
    device?: string | null; // several may record one meeting, each with numbers of its own
    doubleSeconds?: number; // so much of it others have recorded, too
    error?: string | null;
    failedAt?: string | null;
    failures?: number;
    fileId?: string | null; // → files
    fromAt: string; // when it was recorded
    meetingId: string; // → meetings
    notBefore?: string | null;
    reason?: string | null;
    seconds: number;
    sentSeq?: number | null; // its number there
    seq?: number;
    speaker?: string | null; // in calls each piece is of one person
    speakerId?: string | null; // → memberships
    state: string; // waiting: to be written down; written, dropped, failed
    toAt: string;
    type: string;
  };
  meetingPromises: {
    droppedAt?: string | null;
    dueOn?: string | null;
    id: string;
    keptAt?: string | null;
    meetingId: string; // → meetings
    organizationId: string; // → organizations
    owner?: string | null;
    personId?: string | null; // → memberships: null: somebody else, or nobody knows who
    text: string;
    ticketId?: string | null; // → tickets
  };
  meetingSummaries: {
    approvedAt?: string | null;
    body: string; // this and the lists as JSON
    clients?: string;
    createdAt: string;
    crmCards?: string; // by promise, as JSON
    editedByHost?: number;
    engine: string;
    id: string;
    meetingId: string; // → meetings
    moments?: string; // the lines of the transcript that its points lead to
    numbers?: string;
    promises?: string;
    revision?: number;
    sample: number;
    status?: string; // draft, approved
    taken?: string; // what became tasks, as JSON
    tasksMade?: number;
  };
  /** notes and summaries that wait for the engine, or were given up */
  meetingTroubles: {
    attempts: number;
    error: string;
    kind: string; // notes, summary
    meetingId: string; // → meetings
    nextTryAt?: string | null; // null: given up
    reason?: string | null;
    since: string;
  };
  meetings: {
    announcedAt?: string | null; // what was recorded counts from here
    announcement: string;
    audioDeletedAt?: string | null;
    billedMinutes?: number | null;
    boardId?: string | null; // → boards
    boardPlaceId?: string | null; // → conversations: where it was shared
    clientKey?: string | null; // a meeting begun twice is there once
    createdAt: string;
    endedAt?: string | null; // up to here, whenever that became known
    endedBy?: string | null; // host, silence, max_length, call_ended
    endedOn?: string | null;
    goingOnAt?: string | null; // when its recorder last told that it records
    heardAt?: string | null; // when the latest words were said
    hiddenFromDay?: number;
    hostId: string; // → memberships
    id: string;
    notedTo?: number; // the last line that its notes know
    notesDueAt?: string | null; // when it looks for new lines
    notesWorkId?: string | null;
    organizationId: string; // → organizations
    pieceAt?: string | null; // when sound came last
    placeId?: string | null; // → conversations
    placeKind?: string | null; // where its summary goes: channel, chat
    postedAt?: string | null;
    postedMessageId?: string | null;
    source?: string;
    speakersTo?: number; // the last line of which it was asked who said it
    startCheck?: string | null; // as JSON
    summaryStatus?: string;
    summaryWorkId?: string | null;
    timeZone?: string | null;
    toldCommand?: string | null; // until the recorder has heard it
    transcriptDeletedAt?: string | null;
  };
  memberships: {
    createdAt: string;
    guest?: number;
    id: string;
    leftAt?: string | null;
    nickname?: string | null;
    organizationId: string; // → organizations
    role: string;
    userId: string; // → users
  };
  /** what a writer does whenever they tag somebody who does not see the mailbox */
  mentionRules: {
    choice: string; // untag, ticket
    mailboxId: string; // → mailboxes
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    taggedId: string; // → memberships
  };
  mentions: {
    membershipId: string; // → memberships
    messageId: string; // → messages
    name: string; // as it stands in the text
    organizationId: string; // → organizations
  };
  messageCards: {
    messageId: string; // → messages
    name: string; // as in MessageCards
    organizationId: string; // → organizations
    recordId: string; // of the area that gives the card
  };
  /** the web addresses in their texts */
  messageLinks: {
    conversationId: string; // → conversations
    messageKey?: number; // → messages
    organizationId: string; // → organizations
    position?: number;
    url: string;
  };
  messageParts: {
    parts?: string | null;
    rowid?: number;
  };
  messageReactions: {
    at: string;
    emoji: string;
    membershipId: string; // → memberships
    messageId: string; // → ticketMessages
  };
  messageWords: {
    rowid?: number;
    text?: string | null;
  };
  messages: {
    at: string;
    authorId?: string | null; // → memberships
    clientKey?: string | null; // a post sent twice is stored once
    conversationId: string; // → conversations
    deletedAt?: string | null;
    editedAt?: string | null;
    extras?: string; // what only some messages have, as JSON
    fileIds?: string; // as JSON
    id: string;
    kind?: string; // text, email, system
    lastReplyAt?: string | null;
    linkIds?: string;
    organizationId: string; // → organizations
    parentId?: string | null; // the first message of the thread that it answers in
    pinnedAt?: string | null;
    quoteId?: string | null; // the message that it answers
    replyCount?: number;
    rowKey?: number;
    seq: number;
    text: string;
    urgent?: number;
  };
  /** people for whom such an e-mail waits, or went a while ago */
  missedNews: {
    membershipId: string; // → memberships
    sentAt?: string | null;
    waits: number;
  };
  /** that e-mails refer to, and that may come later than those */
  namedMails: {
    mailboxId: string; // → mailboxes
    messageId: string;
    ticketId: string; // → tickets
  };
  newEmails: {
    at: string;
    authorId: string; // → memberships
    client?: string | null; // of the CRM, as JSON
    clientKey: string; // the same with every attempt to send it
    content: string; // what was written, as JSON; once it is sent, only a mark of it
    customerName?: string | null;
    id: string;
    mailboxId: string; // → mailboxes
    organizationId: string; // → organizations
    password?: string | null; // hashed, of a protected one
    scheduled: number; // its writer chose the time
    sendAt: string;
    state?: string; // waiting, sent, stopped
    ticketId?: string | null; // → tickets: that it became
  };
  /** whose new tickets somebody hears of; without a row: of all */
  newTicketMailboxes: {
    mailboxIds: string; // as JSON
    membershipId: string; // → memberships
    organizationId: string; // → organizations
  };
  notificationSettings: {
    chosen: string; // as JSON; what they never chose is as it is for everyone
    userId: string; // → users
  };
  notifications: {
    actorId?: string | null; // → memberships
    at: string;
    emailed?: number; // an e-mail told that there is something unread
    id: string; // of the piece of news: the same for everyone whom it concerns
    kind: string;
    mailboxId?: string | null; // → mailboxes
    membershipId: string; // → memberships
    messageId?: string | null; // → messages
    organizationId: string; // → organizations
    readAt?: string | null;
    recordId?: string | null;
    ticketId?: string | null; // → tickets
  };
  olderMail: {
    bytes?: number | null;
    count?: number | null;
    done?: number;
    error?: string | null;
    folder?: string | null; // that is being brought in
    historyError?: string | null;
    mailboxId: string; // → mailboxes
    measuring?: number;
    sentBytes?: number | null;
    sentCount?: number | null;
    sentStoreBytes?: number | null;
    state?: string; // of bringing it in
    storeBytes?: number | null; // of what would be stored as files
    total?: number | null;
  };
  /** that came by e-mail, for as long as they are valid */
  oneTimeCodes: {
    at: string;
    code: string;
    company: string;
    expiresAt: string;
    id: string;
    mailboxId: string; // → mailboxes
    organizationId: string; // → organizations
    sender: string;
    ticketMessageId: string; // → ticketMessages
  };
  organizationDetails: {
    address?: string | null;
    clientKey?: string | null; // one founded twice is there once
    email?: string | null;
    foundedAt: string;
    founderId?: string | null; // → users
    id: string; // → organizations
    phone?: string | null;
    website?: string | null;
  };
  organizations: {
    authenticatorRequired?: number; // of Owners and Administrators
    createdAt: string;
    deletedAt?: string | null; // nobody is in it any more, and it is about to be erased
    id: string;
    name: string;
    timezone?: string;
  };
  outgoing: {
    about?: string | null; // a newer one of the kind about the same takes its place
    arrived?: number;
    at: string;
    data: string; // as JSON
    id: string;
    kind: string;
    lastStatus?: number | null; // null: the last try got no answer
    nextAt?: string | null; // of the next try; null: there is none
    organizationId: string; // → organizations
    receiverId: string;
    rowKey?: number;
    tries?: number;
  };
  passwordLinks: {
    email: string; // in lower case: whoever brings the key reads what is mailed there
    expiresAt: string;
    keyHash: string;
  };
  personHandles: {
    handles: string; // in the team's own words
    membershipId: string; // → memberships
  };
  pinnedPeople: {
    membershipId: string; // → memberships: who pinned them
    organizationId: string; // → organizations
    personId: string; // → memberships
    rowKey?: number;
  };
  playTime: {
    day: string; // the latest on which they played, by the organization's clocks
    lastAt: string; // when there was a sign of it last
    membershipId: string; // → memberships
    ms: number; // how long on that day
    organizationId: string; // → organizations
  };
  polishSettings: {
    autoPolish?: number;
    membershipId: string; // → memberships
    tone?: string;
  };
  pollVotes: {
    membershipId: string; // → memberships
    option: number;
    organizationId: string; // → organizations
    pollId: string; // → polls
    rowKey?: number;
  };
  polls: {
    anonymous: number;
    closed?: number;
    id: string; // → messages
    multiple: number;
    options: string; // the answers, as JSON
    organizationId: string; // → organizations
    question: string;
    revision?: number;
  };
  /** everyone who was invited, by name or with a channel */
  presentationInvitations: {
    membershipId: string; // → memberships
    presentationId: string; // → presentations
    remindedAt?: string | null;
  };
  /** pages in the room, where that needs no media service */
  presentationPlaces: {
    gone?: string | null; // moved: to another page; left: nobody listens there; ended: they may not come any more
    id?: number; // who comes later has a higher one
    identity: string;
    keyHash: string;
    name: string;
    presentationId: string; // → presentations
    sessionId?: string | null; // → sessions: null for guests
  };
  /** whom the presenter let speak, or not, by name */
  presentationSpeakers: {
    identity: string; // in the room
    maySpeak: number;
    presentationId: string; // → presentations
  };
  /** while they run */
  presentationStates: {
    presentationId: string; // → presentations
    state: string; // PresentationState as JSON, sent as it stands
  };
  /** members who follow, each with a key of their own */
  presentationViewers: {
    keyHash: string;
    membershipId: string; // → memberships
    presentationId: string; // → presentations
    sessionId: string; // → sessions
  };
  presentations: {
    code: string; // sealed, like the key of its link: both are told again
    codeHash: string;
    endedAt?: string | null;
    fileId?: string | null; // → files
    heardAt: string; // when the presenter's page last told that it is there
    id: string;
    link: string;
    linkHash: string;
    openMic?: number; // everyone in the room may speak
    organizationId: string; // → organizations
    presenterId: string; // → memberships
    sibbo?: string | null; // live, paused
    startedAt: string;
    title: string;
  };
  productReports: {
    customerRef: string; // by which the app knows its customer
    deliveryId: string; // a report that comes twice is one
    product: string;
    ticketId: string; // → tickets
  };
  profilePictures: {
    at: string;
    content: Uint8Array; // a JPEG
    id: string; // → memberships: whose it is
    organizationId: string; // → organizations
    v: string;
  };
  pushDevices: {
    active?: number; // 0: the person switched it off from another device
    appVersion?: string | null;
    callKey?: string | null; // sealed: whose name it hides is in each call's push
    createdAt: string;
    id: string;
    label?: string | null;
    lastPushAt?: string | null;
    platform: string; // web
    sessionId?: string | null; // → sessions: none: signed out there, so nothing is sent
    subscription?: string | null; // of a browser: how to encrypt for it, as JSON
    token: string; // of a browser: the address that its push service gave it
    userId: string; // → users
  };
  qimoConsents: {
    givenAt: string;
    membershipId: string; // → memberships
  };
  qimoSetups: {
    applied?: string | null; // what the first application added, as JSON
    appliedAt?: string | null;
    asked: string; // as JSON
    clientKey?: string | null; // asked twice, it is made once
    createdAt: string;
    document?: string | null; // as it was approved, as JSON
    id: string;
    madeById: string; // → memberships
    organizationId: string; // → organizations
    revision?: number;
    stage?: string; // complete
    status?: string; // approved, archived
    work: string; // generating, failed, idle
    workError?: string | null;
    written?: string | null; // as JSON; null until the first half is there
    writtenFor?: number | null; // its revision
  };
  qimoSwitches: {
    autoAssign?: number;
    autoDrafts?: number;
    crm?: string | null; // offered, joined; null: it has none
    enabled?: number;
    enabledAt?: string | null;
    enabledById?: string | null; // → memberships
    monthlyTokens?: number | null; // null: as many as usual
    organizationId: string; // → organizations
    quickReplies?: number;
  };
  quickReplyCounts: {
    asIs: number;
    day: string;
    dismissed: number;
    light: number;
    organizationId: string; // → organizations
    rewritten: number;
    shown: number;
    used: number;
    what: string; // "place chat", or "kind phrase"
  };
  quickReplyPrefs: {
    askAfter?: string | null; // not before this time
    membershipId: string; // → memberships
    strip?: number;
    usual?: string | null; // yes, no; null: they have not said
  };
  /** how many people there are who saw any */
  quickReplyReaders: {
    lastDay: string;
    membershipId: string; // → memberships
  };
  removalsElsewhere: {
    app: string; // its name
    askedById: string; // → memberships
    at: string;
    id: string;
    membershipId: string; // → memberships: who is to be removed
    orgId: string; // as that app knows the organization
    organizationId: string; // → organizations
    product: string;
    reason?: string | null;
    status?: string; // pending, removed, refused
  };
  replyBatchItems: {
    batchId: string; // → replyBatches
    draftId?: string | null;
    place?: number;
    readAt?: string | null;
    reason?: string | null;
    state: string;
    ticketId: string; // it may be gone by now
    unsure?: number;
    workId?: string | null;
  };
  replyBatches: {
    clientKey?: string | null;
    createdAt: string;
    dropped?: number | null;
    id: string;
    membershipId: string; // → memberships
    organizationId: string; // → organizations
  };
  reviewDismissals: {
    at: string;
    byId?: string | null; // → memberships
    kind: string; // owner, no_action, spam
    organizationId: string; // → organizations
    ticketId: string; // → tickets
  };
  /** kept for later by one person */
  savedMessages: {
    at: string;
    membershipId: string; // → memberships
    messageId: string; // → messages
    organizationId: string; // → organizations
  };
  savedReplies: {
    id: string;
    membershipId?: string | null; // → memberships: null: the team's
    name: string;
    organizationId: string; // → organizations
    text: string;
    used?: number;
  };
  scheduledMessages: {
    authorId: string; // → memberships
    conversationId: string; // → conversations
    createdAt: string;
    draftKey?: string | null; // a text scheduled twice goes once
    failReason?: string | null; // null while it waits
    id: string;
    message: string; // what it will say, as JSON
    organizationId: string; // → organizations
    sendAt: string;
  };
  seatsElsewhere: {
    email: string;
    orgId: string;
    orgName?: string | null;
    product: string;
    role: string;
  };
  /** saves that come late must not bring them back */
  sentDrafts: {
    at: string;
    draftKey: string;
    membershipId: string; // → memberships
    messageId?: string | null; // → messages
    organizationId: string; // → organizations
  };
  /** where the e-mails that were taken in lie on their mail server */
  serverMails: {
    at: string;
    folder: string; // inbox, sent, moved
    id?: number;
    mailboxId: string; // → mailboxes
    mark?: string | null;
    messageId?: string | null;
    ticketMessageId?: string | null; // which may have been erased, while the server is still to hear of it
    uid?: number | null; // null: its Message-ID finds it
    uidValidity?: string | null;
  };
  serverWork: {
    action: string; // seen, move, trash, copy
    at: string; // when it is its turn
    email?: string | null; // of which a copy goes to Sent, as JSON
    id?: number;
    mailId?: number | null; // → serverMails
    mailboxId: string; // → mailboxes
    ticketId?: string | null; // that was deleted: restoring it calls this off
    tries?: number;
  };
  sessions: {
    authenticator?: number; // signed in with an authenticator app
    createdAt: string;
    device?: string | null; // as people know it; null: from before that was noted
    deviceKind?: string | null; // app, browser
    formerOrganizationId?: string | null;
    formerTokenHash?: string | null;
    id: string;
    lastSeenAt?: string | null; // when the person last did something on a page
    organizationId?: string | null; // → organizations
    recentAuthUntil?: string | null;
    tokenHash: string;
    userId: string; // → users
  };
  /** who got a ticket last, whoever gave it to them */
  sharingTurns: {
    membershipId: string; // → memberships
    turn: number;
  };
  /** what Sibbo proposed, and what became of it */
  sibboActions: {
    batchId?: string | null;
    before?: string | null; // what Undo brings back
    card: string;
    createdAt: string;
    doneAt?: string | null;
    failure?: string | null;
    id: string;
    kind: string;
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    payload: string; // this and what follows as JSON
    position: number;
    reachedAt?: string | null; // since then they may have done it
    result?: string | null;
    seen: string;
    since: string; // when Sibbo began to look
    status?: string;
    turnId?: string | null; // → sibboTurns
    undoUntil?: string | null;
  };
  sibboChats: {
    id: string; // the page's own
    isListed?: number;
    lastAt: string;
    membershipId: string; // → memberships
    organizationId: string; // → organizations
  };
  /** what Sibbo keeps in mind about a person */
  sibboMemories: {
    at: string;
    id: string;
    kind: string; // fact, issue
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    source?: string; // noticed, remembered, person
    text: string;
  };
  sibboPrefs: {
    hourlyRateMinor: number;
    membershipId: string; // → memberships
  };
  /** a question, with its answer once there is one */
  sibboTurns: {
    about?: string | null; // the record whose button asked, as JSON
    answer?: string | null;
    ask: string;
    at: string;
    chatId: string; // → sibboChats
    clientKey?: string | null;
    failed?: number; // there will be no answer
    id: string;
    rowKey?: number;
    sample?: number;
    ticketId?: string | null;
    words: string;
  };
  sideSessions: {
    createdAt: string;
    kind: string; // push, share
    organizationId: string; // → organizations
    sessionId: string; // → sessions
    tokenHash: string;
  };
  signatures: {
    at: string;
    fields: string; // as JSON
    membershipId: string; // → memberships
    organizationId: string; // → organizations
  };
  /** so that a rule counts each ticket once */
  sortedTickets: {
    ruleId: string;
    ticketId: string; // → tickets
  };
  sortingRules: {
    actions: string; // as JSON
    conditions: string; // as JSON
    enabled?: number;
    id: string;
    keepChecking: number;
    matched?: number;
    name: string;
    organizationId: string; // → organizations
    position: number;
    runsOn: string;
    source: string;
  };
  speakerNotes: {
    fileId: string; // → fileRecords
    notes: string; // one for each slide that shows, as JSON
  };
  standInCrm: {
    clientId?: string | null;
    company: string;
    content: string; // as JSON
    id: string;
    kind: string;
    onceAs?: string | null; // what is made twice under the same key is made once
  };
  standInEvents: {
    account: string;
    endAt: string;
    event: string; // as JSON, as Google has it
    id: string;
    startAt: string;
  };
  /** what people allowed Halvo Varno at the stand-in of a provider */
  standInGrants: {
    account: string;
    at: string;
    id: string;
    provider: string;
    scopes: string;
    tokenHash: string;
  };
  standInReportMessages: {
    at: string;
    id: string;
    reportId: string; // → standInReports
    text: string;
    who: string;
  };
  standInReports: {
    at: string;
    customer: string; // their name
    id: string;
    note?: string | null; // why not
    product: string;
    ticketId?: string | null; // as Halvo Varno knows it; null when it could not be sent
  };
  standInTimeHooks: {
    code?: string | null; // what Halvo Varno gave
    organizationId: string; // → organizations
    secret: string; // the end of its events address
  };
  /** who may read who is on the clock */
  standInTimeLinks: {
    at: string;
    keyHash: string;
    organizationId: string; // → organizations
  };
  standInTimeOff: {
    asked: string; // as it was sent to Halvo Varno, as JSON
    at: string;
    id: string;
    note?: string | null; // what came of sending it, or why it was decided so
    organizationId: string; // → organizations
    state: string;
  };
  /** how people are; who is missing is off */
  standInTimes: {
    email: string;
    organizationId: string; // → organizations
    since: string;
    status: string;
  };
  /** taken back, or sent anew in other words */
  stoppedReplies: {
    at: string;
    authorId?: string | null; // → memberships
    clientKey?: string | null;
    holdId?: string | null; // null when it had not come yet
    organizationId: string; // → organizations
    stoppedById?: string | null; // → memberships
    ticketId: string; // → tickets
  };
  supportCodes: {
    codeHash: string;
    createdAt: string;
    expiresAt: string;
    hours: number; // how long the visit may last that it opens
    id: string;
    mode: string; // look, fix
    organizationId: string; // → organizations
    state?: string; // waiting, used, locked, cancelled
    wrongTries?: number; // by anybody, while it waited
  };
  /** from when the visitor is told what one will do */
  supportFixes: {
    at: string;
    doneWords?: string | null; // null until it is done
    id: string;
    kind: string;
    organizationId: string; // → organizations
    targetId: string;
    visitId: string; // → supportVisits
    words: string;
  };
  supportShownItems: {
    byId?: string | null; // → memberships
    id: string;
    itemId: string;
    kind: string; // message, email, file
    organizationId: string; // → organizations
    shownAt: string;
    unshownAt?: string | null;
    visitId: string; // → supportVisits
  };
  /** the record of what happened in a visit */
  supportVisitEvents: {
    at: string;
    byId?: string | null; // → memberships: null: the visitor, or nobody
    count?: number; // of looks at the same area
    id: string;
    kind: string; // opened, viewed, change, shown, unshown, ended
    organizationId: string; // → organizations
    rowKey?: number;
    visitId: string; // → supportVisits
    what: string;
  };
  supportVisits: {
    codeId?: string | null; // that let them in; it may be gone
    endedAt?: string | null;
    endedBy?: string | null; // customer, rep, expired
    expiresAt: string;
    id: string;
    mode: string;
    openedAt: string;
    organizationId: string; // → organizations: that is visited
    repFirstName: string; // as it was then: the record outlives their account
    repUserId?: string | null; // → users
  };
  tableChanges: {
    name: string;
  };
  /** so that none is taken twice, also when its ticket is gone */
  takenMails: {
    mailboxId: string; // → mailboxes
    mark: string;
  };
  /** meetings that tasks came from */
  taskMeetings: {
    at?: string | null;
    id: string;
    organizationId: string; // → organizations
  };
  taskSteps: {
    done?: number;
    dueOn?: string | null;
    id: string;
    organizationId: string; // → organizations
    rowKey?: number; // in their order
    taskId: string; // → tasks
    text: string;
  };
  tasks: {
    assigneeId?: string | null; // → memberships
    clientId?: string | null; // in the CRM
    clientKey?: string | null; // a task sent twice is stored once
    clientName?: string | null;
    createdAt: string;
    createdById: string; // → memberships
    doneAt?: string | null;
    id: string;
    meetingId?: string | null; // → taskMeetings
    organizationId: string; // → organizations
    revision?: number;
    rowKey?: number;
    status?: string; // draft, open, done
    title: string;
  };
  /** large files that anybody with the link can download for a while */
  tempLinks: {
    createdById?: string | null; // → memberships
    downloads?: number;
    expiresAt?: string | null; // null until the file is there
    id: string; // also of the stored file, which goes before the link does
    key: string; // of its public page
    messageId?: string | null; // → messages: that it came with
    minutes?: number;
    name: string;
    organizationId: string; // → organizations
    partBytes?: number; // fetched beside the beginnings that count as downloads
    size: number;
  };
  threadFollowers: {
    following: number; // 0: they do not want to hear of it any more
    membershipId: string; // → memberships
    messageId: string; // → messages: the first of the thread
    organizationId: string; // → organizations
  };
  ticketDrafts: {
    checks?: string;
    clientRecords?: number;
    confident?: number;
    edited?: number; // a person changed what the AI wrote
    id: string;
    instructedById?: string | null; // → memberships
    madeBy: string; // ketto_ai, person
    noReply?: number;
    organizationId: string; // → organizations
    savedReply?: string | null;
    seenRow?: number | null;
    text: string;
    ticketId: string; // → tickets
    updatedAt: string;
    updatedById?: string | null; // → memberships
  };
  ticketEvents: {
    actorId?: string | null; // → memberships
    actorName?: string | null; // of whoever is not on the team, such as Halvo Support
    at: string;
    detail: string; // as JSON
    givenToId?: string | null; // → memberships
    id: string;
    kind: string;
    organizationId: string; // → organizations
    rule?: string | null;
    ticketId: string; // → tickets
  };
  /** let in to one ticket of a mailbox that they do not see */
  ticketGuests: {
    at: string;
    byId?: string | null; // → memberships
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    ticketId: string; // → tickets
  };
  /** replies that wait for their time */
  ticketHolds: {
    at: string;
    authorId?: string | null; // → memberships
    bcc?: string;
    cc?: string;
    clientKey?: string | null;
    draftId?: string | null;
    fileIds?: string;
    handedOver?: number; // we began to tell it
    id: string;
    keepsStatus?: number;
    messageId?: string | null; // → ticketMessages
    organizationId: string; // → organizations
    scheduled: number; // somebody chose the time
    seenRow?: number | null; // the ticket's last message when it was written
    sendAt: string;
    signature?: string | null;
    signatureHtml?: string | null;
    text: string;
    then: string;
    ticketId: string; // → tickets
    to: string;
  };
  ticketMessages: {
    at: string;
    authorId?: string | null; // → memberships
    autoReply?: number;
    automaticAnswer?: number; // nobody typed it
    bcc?: string;
    byQimo?: number;
    cc?: string;
    clientKey?: string | null; // a reply sent twice is stored once
    delivery?: string | null; // null while it is being sent
    deliveryError?: string | null;
    fromEmail?: string | null;
    fromName?: string | null;
    historic?: number;
    html?: string | null; // cleaned
    id: string;
    kind: string; // in, out
    organizationId: string; // → organizations
    recalledAt?: string | null;
    recalledById?: string | null; // → memberships
    replyTo?: string | null; // where its sender wants the answer, if not there
    rowKey?: number; // see MESSAGE_ROWS
    sentOutside?: number;
    subject?: string | null;
    text: string;
    ticketId: string; // → tickets
    to?: string;
    via: string; // email, chat, app, crm
  };
  ticketNames: {
    people?: string | null;
    rowid?: number;
    subject?: string | null;
  };
  ticketNumbers: {
    last: number; // never given again, also when that ticket is erased
    organizationId: string; // → organizations
  };
  ticketReminders: {
    at: string;
    id: string;
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    ticketId: string; // → tickets
  };
  tickets: {
    answers?: string; // as JSON
    assigneeId?: string | null; // → memberships
    automatic?: number; // a machine wrote it
    categoryId?: string | null; // → categories
    changedAt: string;
    clientId?: string | null; // in the CRM
    clientName?: string | null;
    clientUrl?: string | null;
    createdAt: string;
    customerEmail?: string | null;
    customerName?: string | null;
    deletedAt?: string | null;
    deletedById?: string | null; // → memberships
    hotLead?: number;
    id: string;
    inboxView?: never;
    internal?: number; // made by the team, without a customer
    lastMessageAt: string; // createdAt while there are none
    leadAt?: string | null;
    leadReason?: string | null; // why Halvo Qimo passed it to the team
    liveChat?: number;
    madeBy?: string | null; // its maker and the key of their request
    mailboxId?: string | null; // → mailboxes: it came in there; null for whatever is no e-mail
    messageCount?: number;
    number: number;
    organizationId: string; // → organizations
    preview?: string;
    priority?: string;
    product?: string | null;
    productTicket?: string | null; // as JSON
    rowKey?: number; // by which the word index knows it
    snoozedUntil?: string | null; // null again once that time has come
    status?: string;
    statusChosenAt?: string | null; // when a person chose it last, also by what they answered
    subject: string;
    visitorSeenAt?: string | null;
    waitingOn?: string | null; // customer, client, member
    waitingOnId?: string | null; // → memberships: that member
  };
  /** tells who is on the clock */
  timeLinks: {
    clockUrl: string;
    connectedAt: string;
    endedAt?: string | null;
    organizationId: string; // → organizations
    sealedKey?: string | null; // null once Halvo Time has ended the link
    vavadoName: string; // what the organization is called there
  };
  timeOffLinks: {
    createdAt: string;
    keyHash: string; // of what Halvo Time brings along
    organizationId: string; // → organizations
    sealedAddress: string; // where answers go: whoever knows it could answer too
    sealedSecret: string; // signs what goes there
  };
  /** what was asked for in Halvo Time */
  timeOffRequests: {
    approvalId: string; // → approvals
    decidedThere?: number;
    organizationId: string; // → organizations
    requestId: string; // its id there
    unmatched: number; // approvers who are not on the team here
  };
  translations: {
    language: string;
    numbers?: string | null;
    organizationId: string; // → organizations
    recordId: string; // the message of team chat, or the e-mail
    text?: string | null;
    writtenHash: string; // of the words that it was made from
    writtenIn?: string | null; // null where there was nothing to translate
  };
  triviaQuestions: {
    answers: string; // four, as JSON
    clientKey?: string | null;
    correct: number; // which of them is right, from 0
    createdAt: string;
    id: string;
    organizationId: string; // → organizations
    question: string;
  };
  /** the index does not know them yet */
  unreadMessages: {
    rowKey?: number;
  };
  /** whose signs the word index does not know yet */
  unspacedMessages: {
    rowKey?: number;
  };
  untoldDrafts: {
    draftId: string; // → ticketDrafts
    organizationId: string; // → organizations
  };
  users: {
    addressProof?: string | null; // mail: by what was mailed there; earlier: at work before anybody was asked
    appearance?: string | null; // AppearancePrefs as JSON
    createdAt: string;
    deviceLanguage?: string | null; // what their device speaks, for texts the server writes to them
    displayName: string;
    email: string;
    emailTextSize?: string | null;
    id: string;
    introSeenAt?: string | null;
    language?: string | null; // the person's choice; null follows the device
  };
  usualReplies: {
    gif?: string | null; // as JSON
    id: string;
    lastAt: string;
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    plain: string; // as it is compared
    saveAnsweredAt?: string | null; // whether to save it was asked once
    text: string; // empty for a GIF
    toQuestions: number; // how many of them answered a question
    uses: number;
  };
  vavadoSettings: {
    changed: string; // the settings that were changed, as JSON
    organizationId: string; // → organizations
  };
  visitorChats: {
    createdAt: string;
    keyHash: string; // of what lets the visitor read and write
    organizationId: string; // → organizations
    puzzle?: string | null; // that they solved for it: it counts once
    ticketId: string; // → tickets
  };
  /** answers that a message offers */
  visitorChoices: {
    choices: string; // as JSON
    messageId: string; // → ticketMessages
    organizationId: string; // → organizations
  };
  voiceNoteTexts: {
    fileId: string; // → files
    text: string;
    writtenAt: string;
  };
  voiceNoteTranslations: {
    fileId: string; // → voiceNoteTexts
    language: string;
    text?: string | null; // null where there was nothing to translate
  };
  voiceSwitches: {
    enabled: number;
    enabledAt?: string | null;
    enabledById?: string | null; // → memberships
    organizationId: string; // → organizations
  };
  voiceUses: {
    at: string;
    id: string;
    seconds: number;
    userId: string; // → users
  };
  voiceWords: {
    id: string;
    membershipId?: string | null; // → memberships: null: the team's
    organizationId: string; // → organizations
    soundsLike?: string | null;
    text: string;
  };
  /** found there, and not taken in yet */
  waitingMails: {
    at: string; // when it is its turn
    folder: string;
    mailboxId: string; // → mailboxes
    tries?: number;
    uid?: number;
  };
  warmupResults: {
    day: string;
    membershipId: string; // → memberships
    organizationId: string; // → organizations
    score: number;
    seconds: number;
  };
  webPushKey: {
    madeAt: string;
    publicKey: string;
    sealed: string;
  };
  /** the parts of pieces that stand in the transcript */
  writtenSound: {
    fromMs?: number;
    meetingId: string; // → meetings
    passage: number; // went to the speech engine as one
    seq?: number; // of the piece
    toMs?: number | null; // null: its end
  };
};
