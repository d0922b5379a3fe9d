/** A real mail server for tests: Debian's Dovecot on a port of its own, where every address has a mailbox. */
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { connect } from 'node:net';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { freePort } from './ports.ts';

export type MailServer = {
  port: number;
  /** Of every address. */
  password: string;
  /** Puts an e-mail into an address's inbox, or into another folder, as if it had arrived then. */
  deliver: (address: string, mail: Uint8Array, place?: { folder?: string; at?: Date }) => void;
  /** The names of the e-mails in an address's inbox. */
  inbox: (address: string) => string[];
  /** The e-mails in an address's inbox, or in another folder, as they are. */
  mails: (address: string, folder?: string) => string[];
  /** Gives every e-mail of an inbox another number, as after a move to another machine. Stop it before. */
  renumber: (address: string) => void;
  /** The marks of each e-mail in an inbox; `S` for one that was seen. */
  marks: (address: string) => string[];
  start: () => Promise<void>;
  stop: () => Promise<void>;
  remove: () => Promise<void>;
};

const version = () => spawnSync('dovecot', ['--version'], { encoding: 'utf8' }).stdout?.trim() ?? '';

/** Why tests of real mail cannot run here; nothing when they can. */
export function whyNoMailServer(): string | undefined {
  if (version().startsWith('2.3.')) return undefined;
  return 'Tests with a real mail server need Dovecot 2.3 (Debian: dovecot-imapd).';
}

/** `tokensAt`: the address that tells whose a token is, for those who sign in with one in place of a password. */
export async function startMailServer(tokensAt?: string): Promise<MailServer> {
  const folder = newFolder();
  const owner = mailOwner();
  const port = await freePort();
  const password = 'secret';
  const config = join(folder, 'dovecot.conf');
  const tokens = join(folder, 'tokens.conf');
  writeFileSync(tokens, `tokeninfo_url = ${tokensAt}?access_token=\nusername_attribute = email\n`);
  const byToken = `
auth_mechanisms = plain login xoauth2 oauthbearer
passdb {
  driver = oauth2
  mechanisms = xoauth2 oauthbearer
  args = ${tokens}
}`;
  writeFileSync(
    config,
    configuration(folder, port, owner.username, password) + (tokensAt === undefined ? '' : byToken),
  );
  let dovecot: ChildProcess;
  let delivered = 0;

  const folderOf = (address: string, name?: string) =>
    join(folder, 'mail', address, name === undefined ? '' : `.${name}`);
  const makeOwned = (path: string) => {
    mkdirSync(path, { recursive: true });
    chownSync(path, owner.uid, owner.gid);
  };
  const server: MailServer = {
    port,
    password,
    deliver: (address, mail, { folder, at = new Date() } = {}) => {
      makeOwned(folderOf(address));
      const path = folderOf(address, folder);
      for (const part of ['', 'tmp', 'new', 'cur']) makeOwned(join(path, part));
      delivered += 1;
      const name = `${Date.now()}.${process.pid}_${delivered}.test`;
      const arriving = join(path, 'tmp', name);
      writeFileSync(arriving, mail);
      chownSync(arriving, owner.uid, owner.gid);
      utimesSync(arriving, at, at);
      renameSync(arriving, join(path, 'new', name));
    },
    inbox: (address) => ['new', 'cur'].flatMap((part) => readdirSync(join(folderOf(address), part))),
    mails: (address, name) =>
      ['new', 'cur'].flatMap((part) => {
        const path = join(folderOf(address, name), part);
        return existsSync(path)
          ? readdirSync(path).map((file) => readFileSync(join(path, file), 'utf8'))
          : [];
      }),
    renumber: (address) => {
      const list = join(folderOf(address), 'dovecot-uidlist');
      const text = readFileSync(list, 'utf8').replace(
        / V(\d+)/,
        (_, validity) => ` V${Number(validity) + 1}`,
      );
      writeFileSync(list, text);
      for (const name of readdirSync(folderOf(address))) {
        if (name.startsWith('dovecot.')) rmSync(join(folderOf(address), name));
      }
    },
    marks: (address) => readdirSync(join(folderOf(address), 'cur')).map((name) => name.split(':2,')[1] ?? ''),
    start: async () => {
      dovecot = spawn('dovecot', ['-F', '-c', config], { stdio: ['ignore', 'ignore', 'inherit'] });
      await untilItListens(port);
    },
    stop: async () => {
      dovecot.kill('SIGTERM');
      await once(dovecot, 'exit');
    },
    remove: async () => {
      await server.stop();
      rmSync(folder, { recursive: true, force: true });
    },
  };
  await server.start();
  return server;
}

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'varno-mail-'));
  chmodSync(folder, 0o755);
  mkdirSync(join(folder, 'mail'));
  const { uid, gid } = mailOwner();
  chownSync(join(folder, 'mail'), uid, gid);
  return folder;
}

/** Mailboxes never belong to root. */
function mailOwner(): { username: string; uid: number; gid: number } {
  const { username, uid, gid } = userInfo();
  return uid === 0 ? { username: 'nobody', uid: 65_534, gid: 65_534 } : { username, uid, gid };
}

const configuration = (folder: string, port: number, user: string, password: string) => `
base_dir = ${folder}/run
state_dir = ${folder}/state
log_path = ${folder}/dovecot.log
protocols = imap
ssl = no
disable_plaintext_auth = no
auth_failure_delay = 0
default_internal_user = ${user}
default_login_user = ${user}
first_valid_uid = 1
mail_location = maildir:${folder}/mail/%u
namespace inbox {
  inbox = yes
  mailbox Sent {
    auto = create
    special_use = \\Sent
  }
  mailbox Trash {
    auto = create
    special_use = \\Trash
  }
}
passdb {
  driver = static
  args = password=${password}
}
userdb {
  driver = static
  args = uid=${mailOwner().uid} gid=${mailOwner().gid} home=${folder}/mail/%u
}
service imap-login {
  chroot =
  inet_listener imap {
    address = 127.0.0.1
    port = ${port}
  }
  inet_listener imaps {
    port = 0
  }
}
service anvil {
  chroot =
  # Nobody waits after a wrong password.
  unix_listener anvil-auth-penalty {
    mode = 0
  }
}
`;

async function untilItListens(port: number): Promise<void> {
  for (let tries = 0; tries < 100; tries += 1) {
    const socket = connect(port, '127.0.0.1');
    const isThere = await Promise.race([
      once(socket, 'data').then(() => true),
      once(socket, 'close').then(() => false),
    ]).catch(() => false);
    socket.destroy();
    if (isThere) return;
    await wait(50);
  }
  throw new Error('The mail server did not start.');
}
