/** What can be set from outside, all through the environment. */
const number = (name: string, byDefault: number) => Number(process.env[name] || byDefault);
const serverAddress = (given = '') =>
  given
    .trim()
    .replace(/\/+$/, '')
    .replace(/\/(?:chat\/completions|audio\/transcriptions)$/, '');

/** Some services, such as Apple's for pushes, only take what comes from a domain that there can be. */
function ownDomain(): string {
  const { hostname = '' } = URL.parse(process.env.VARNO_URL ?? '') ?? {};
  return hostname.includes('.') && !isThisComputer(hostname) ? hostname : 'varno.localhost';
}

export const settings = {
  /** Only this computer reaches the server unless another address is given. */
  host: process.env.VARNO_HOST || '127.0.0.1',
  port: number('VARNO_PORT', 4310),
  /** Where people reach the server, for links that they pass on; by default it is for this computer alone. */
  url: (process.env.VARNO_URL ?? '').replace(/\/+$/, ''),
  /** Where programs of this computer reach it, once it listens. */
  here: '',
  /** Network addresses of the proxies before the server, separated by spaces: they tell for whom they ask. */
  proxies: (process.env.VARNO_PROXIES ?? '').split(/\s+/).filter(Boolean),
  /** Folder of the database and the stored files. */
  data: process.env.VARNO_DATA || '.data',
  /** A new data folder begins with the demo companies, where the server is for this computer alone. */
  demo: process.env.VARNO_DEMO === '1',
  /** HTTP/2 with a certificate of its own: a browser then opens more than six pages at once. */
  http2: process.env.VARNO_HTTP2 === '1',
  /**
   * Seals the passwords that are stored: any long text that nobody can guess. Without it the server keeps a key of its
   * own in its data folder.
   */
  secretKey: process.env.VARNO_SECRET_KEY ?? '',
  /**
   * What Google and Microsoft gave this server to ask people for their consent. Without it, a server for this computer alone
   * has stand-ins; others do not offer the provider.
   */
  providers: {
    google: { id: process.env.VARNO_GOOGLE_ID ?? '', secret: process.env.VARNO_GOOGLE_SECRET ?? '' },
    microsoft: { id: process.env.VARNO_MICROSOFT_ID ?? '', secret: process.env.VARNO_MICROSOFT_SECRET ?? '' },
  },
  /**
   * Halvo Time, the time tracker: its address, and what it gave this server to ask people for their consent. Without it, a
   * server for this computer alone has a stand-in; others do not offer it.
   */
  halvoTime: {
    url: (process.env.VARNO_TIME_URL ?? '').replace(/\/+$/, ''),
    id: process.env.VARNO_TIME_ID ?? '',
    secret: process.env.VARNO_TIME_SECRET ?? '',
  },
  /**
   * A public list of e-mail providers and their servers, which is asked for a domain that this server does not know. With
   * "none" it is not asked.
   */
  mailDirectory: process.env.VARNO_MAIL_DIRECTORY || 'https://autoconfig.thunderbird.net/v1.1/',
  /** The mail servers behind the stand-ins. Without them, a mailbox there gets pretended e-mails only. */
  standInMail: {
    imap: process.env.VARNO_STAND_IN_IMAP ?? '',
    smtp: process.env.VARNO_STAND_IN_SMTP ?? '',
  },
  /** An e-mail address for the first company, so that anyone can try the app with their own. */
  mailbox: {
    address: (process.env.VARNO_MAIL_ADDRESS ?? '').trim().toLowerCase(),
    /** The address, unless the mail server knows the person by another name. */
    user: process.env.VARNO_MAIL_USER ?? '',
    password: process.env.VARNO_MAIL_PASSWORD ?? '',
    /** Names of servers, with `:port` where it is not the usual one. */
    imap: process.env.VARNO_MAIL_IMAP ?? '',
    smtp: process.env.VARNO_MAIL_SMTP ?? '',
  },
  /**
   * Mail servers in the network of this server that people may use for their mailboxes, by name or address and separated
   * by spaces. Without them, they reach only those of the internet, unless the server is for this computer alone.
   */
  ownMailServers: (process.env.VARNO_OWN_MAIL_SERVERS ?? '').split(/\s+/).filter(Boolean),
  /**
   * Other servers in the network of this one that may be connected, such as a Halvo CRM or an automation service, by name or
   * address and separated by spaces. Without them, addresses that people give are reached on the internet only.
   */
  ownServers: (process.env.VARNO_OWN_SERVERS ?? '').split(/\s+/).filter(Boolean),
  /**
   * The service in which people look for GIFs: the address of its API, this company's key there, and origins of its
   * pictures besides its usual ones, separated by spaces. Without an address the server has a few GIFs of its own.
   */
  gifs: {
    api: (process.env.VARNO_GIF_API ?? '').replace(/\/+$/, ''),
    key: process.env.VARNO_GIF_KEY ?? '',
    hosts: (process.env.VARNO_GIF_HOSTS ?? '').split(/\s+/).filter(Boolean),
  },
  /**
   * Servers that help the pages of a call to find a way to each other, separated by spaces: `stun:…` and `turn:…`. Inside
   * one network none is needed. The name and the password are for all that ask for them.
   */
  ice: {
    addresses: (process.env.VARNO_ICE_SERVERS ?? '').split(/\s+/).filter(Boolean),
    user: process.env.VARNO_ICE_USER ?? '',
    password: process.env.VARNO_ICE_PASSWORD ?? '',
  },
  /** A LiveKit server for calls of larger teams. Without one, sound and picture go from page to page. */
  liveKit: {
    url: (process.env.VARNO_LIVEKIT_URL ?? '').replace(/\/+$/, ''),
    key: process.env.VARNO_LIVEKIT_KEY ?? '',
    secret: process.env.VARNO_LIVEKIT_SECRET ?? '',
  },
  /**
   * What writes down what people say: the address, the key and the model of any server with the usual
   * `POST /v1/audio/transcriptions`. Such servers also run on one's own computer, and it should be one of your own: the page
   * "Voice" promises people that no outside AI company gets their recordings.
   */
  speech: {
    url: serverAddress(process.env.VARNO_SPEECH_URL),
    key: process.env.VARNO_SPEECH_KEY ?? '',
    model: process.env.VARNO_SPEECH_MODEL || 'whisper-1',
  },
  /** Meetings of which Sibbo takes notes. */
  meetings: {
    /** How many minutes of them each organization may have in a month; 0: as many as it likes. */
    minutes: number('VARNO_MEETING_MINUTES', 0),
    /** For how many days their sound is kept. */
    soundDays: number('VARNO_MEETING_SOUND_DAYS', 30),
    /** The same for what was said, with notes and summaries; 0: for good. The sound goes with them at the latest. */
    wordsDays: number('VARNO_MEETING_DAYS', 0),
  },
  /** The AI engine of Halvo Qimo: any server with the usual `POST /v1/chat/completions`. */
  ai: {
    url: serverAddress(process.env.VARNO_AI_URL),
    key: process.env.VARNO_AI_KEY ?? '',
    model: process.env.VARNO_AI_MODEL ?? '',
    /** The model is too small to look things up and propose: people only talk with Sibbo then. */
    isSimple: process.env.VARNO_AI_SIMPLE === '1',
    /** How many questions it gets at once. Most engines on one's own computer answer one after the other. */
    atOnce: Math.max(1, number('VARNO_AI_AT_ONCE', 32)),
    /** How many of its tokens each organization may use in a month; 0: as many as it likes. */
    monthlyTokens: number('VARNO_AI_MONTHLY_TOKENS', 20_000_000),
    /** How far an Owner may raise that for their own organization. */
    mostMonthlyTokens: number('VARNO_AI_MOST_MONTHLY_TOKENS', 100_000_000),
  },
  /**
   * What translates messages: the address and the key of any server that speaks LibreTranslate's interface. It should be one
   * of your own: the page "Language" promises people that their words are kept nowhere else.
   */
  translation: {
    url: (process.env.VARNO_TRANSLATION_URL ?? '').trim().replace(/\/+$/, ''),
    key: process.env.VARNO_TRANSLATION_KEY ?? '',
  },
  /** Who sends the app's own e-mails, such as invitations. Without a server they lie in the development outbox. */
  appMail: {
    address: process.env.VARNO_APP_MAIL_ADDRESS || `no-reply@${ownDomain()}`,
    smtp: process.env.VARNO_APP_MAIL_SMTP ?? '',
    /** The address, unless the mail server knows the sender by another name. */
    user: process.env.VARNO_APP_MAIL_USER ?? '',
    password: process.env.VARNO_APP_MAIL_PASSWORD ?? '',
  },
  /**
   * Where e-mails to channels come in. Without a domain only programs on this computer can send them; with one, its mail
   * has to be led to this port.
   */
  channelMail: {
    domain: (process.env.VARNO_CHANNEL_MAIL_DOMAIN ?? '').trim().toLowerCase(),
    port: number('VARNO_CHANNEL_MAIL_PORT', 2525),
  },
  /** The organization of this server that people reach as Halvo Support: its id. By default that of the demo data. */
  supportOrganization: process.env.VARNO_SUPPORT_ORGANIZATION || '5a110000-0000-4000-8000-000000000001',
  /**
   * The maker's other apps, whose customers' problem reports reach Halvo Support as tickets: where the answers go, and the secret
   * by which server and app know each other.
   */
  products: {
    quillmoor: {
      url: (process.env.VARNO_QUILLMOOR_URL ?? '').trim(),
      secret: process.env.VARNO_QUILLMOOR_SECRET ?? '',
    },
    halvobookkeeping: {
      url: (process.env.VARNO_HALVO_BOOKKEEPING_URL ?? '').trim(),
      secret: process.env.VARNO_HALVO_BOOKKEEPING_SECRET ?? '',
    },
  },
  /**
   * The list of all countries' network addresses, by which the chat on websites knows where its visitors are: a file, or an
   * address from which the newest one is fetched each month, with `{month}` where that is named. With "none" every visitor
   * may chat.
   */
  countryList:
    process.env.VARNO_COUNTRY_LIST || 'https://download.db-ip.com/free/dbip-country-lite-{month}.mmdb.gz',
  /** How many boards each organization may have open at once; null: as many as it likes. */
  openBoards: number('VARNO_OPEN_BOARDS', 0) || null,
  /** After so many hours without a change a board finishes by itself; 0: never. */
  boardHours: number('VARNO_BOARD_HOURS', 0),
  /** The board product's own website. Where it is given, pictures and PDFs of boards name it. */
  boardWebsite: (process.env.VARNO_BOARD_WEBSITE ?? '').trim(),
  /** How much the files of each organization may take together, in gigabytes; 0: as much as the disk holds. */
  storageGb: number('VARNO_STORAGE_GB', 0),
  /**
   * The folder with the newest desktop app, as its packaging leaves it. People fetch it from the page /download, and
   * installed apps update themselves from /api/desktop/files.
   */
  desktopApps: process.env.VARNO_DESKTOP_APPS ?? '',
  /**
   * The phone app. `app`: for iPhones the maker's team and the app's identifier, with a dot between; for Android the app's
   * name and, behind it, the fingerprints of its signing keys. `key`: the file that Apple or Google gave for pushes.
   * `release`: the newest one in the store, as JSON: `{ "version", "build", "notes", "storeUrl" }`.
   */
  phones: {
    ios: {
      app: (process.env.VARNO_IOS_APP ?? '').trim(),
      key: process.env.VARNO_APPLE_PUSH_KEY ?? '',
      keyId: process.env.VARNO_APPLE_PUSH_KEY_ID ?? '',
      push: process.env.VARNO_APPLE_PUSH || 'https://api.push.apple.com',
      release: process.env.VARNO_IOS_RELEASE ?? '',
    },
    android: {
      app: (process.env.VARNO_ANDROID_APP ?? '').trim(),
      key: process.env.VARNO_GOOGLE_PUSH_KEY ?? '',
      push: process.env.VARNO_GOOGLE_PUSH || 'https://fcm.googleapis.com',
      release: process.env.VARNO_ANDROID_RELEASE ?? '',
    },
  },
  /** Origins whose pages may hold the app in a frame, separated by spaces. */
  embedAncestors: (process.env.VARNO_EMBED_ANCESTORS ?? '').split(/\s+/).filter(Boolean),
};

/**
 * Where an AI or speech engine has this path. Some give its address with the version with which all its paths begin, such as
 * /v1beta/openai, and some without: then it is the usual one.
 */
export const apiAddress = (server: string, path: string): string =>
  /\/v\d+[a-z\d]*(?:\/|$)/i.test(new URL(server).pathname) ? `${server}/${path}` : `${server}/v1/${path}`;

/** Nobody but this computer's own people is meant to reach the server, neither directly nor through a proxy. */
export const onLoopback = () =>
  isThisComputer(settings.host) &&
  (settings.url === '' || isThisComputer(URL.parse(settings.url)?.hostname ?? ''));

/** Others reach it through a proxy on this computer, and in no other way. */
export const isBehindProxy = () => isThisComputer(settings.host) && !onLoopback();

/** What never leaves this computer may travel in the clear; everything else is sent over TLS or not at all. */
export function isThisComputer(host: string): boolean {
  return ['127.0.0.1', '::1', '[::1]', 'localhost'].includes(host);
}

/** People reach it over TLS: its own, or that of a proxy before it. */
export const isEncrypted = () => settings.http2 || /^https:/i.test(settings.url);
