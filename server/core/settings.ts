/** What can be set from outside, all through the environment. */
const number = (name: string, byDefault: number) => Number(process.env[name] || byDefault);

export const settings = {
  /** Only this computer reaches the server unless another address is given. */
  host: process.env.VARNO_HOST || '127.0.0.1',
  port: number('VARNO_PORT', 4310),
  /** Where people reach the server, for links that they pass on; by default the address on which it listens. */
  url: (process.env.VARNO_URL ?? '').replace(/\/+$/, ''),
  /** Folder of the database and the stored files. */
  data: process.env.VARNO_DATA || '.data',
  /** HTTP/2 with a certificate of its own: a browser then opens more than six pages at once. */
  http2: process.env.VARNO_HTTP2 === '1',
  /**
   * Seals the passwords that are stored: any long text that nobody can guess. Without it the server keeps a key of its
   * own in its data folder.
   */
  secretKey: process.env.VARNO_SECRET_KEY ?? '',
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
  /** Origins whose pages may hold the app in a frame, separated by spaces. */
  embedAncestors: (process.env.VARNO_EMBED_ANCESTORS ?? '').split(/\s+/).filter(Boolean),
};

export const onLoopback = () => ['127.0.0.1', '::1', 'localhost'].includes(settings.host);
