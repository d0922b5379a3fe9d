/**
 * A mail server that can no more than the oldest ones in use: it stands before a real one and leaves out, or refuses, what
 * they do.
 */
import { connect, createServer, type Socket } from 'node:net';
import { createInterface } from 'node:readline';
import { freePort } from './ports.ts';

/** What a server tells unasked and need not, and what newer ones can do. */
const LEFT_OUT = / (MOVE|UIDPLUS|ESEARCH|SPECIAL-USE|LIST-EXTENDED|LIST-STATUS|CONDSTORE|QRESYNC)\b/g;

export async function startSparseMailServer(realPort: number) {
  const port = await freePort();
  const sockets = new Set<Socket>();
  let signIns = 0;
  let closed: string | undefined;
  const server = createServer((client) => {
    const real = connect(realPort, '127.0.0.1');
    for (const [socket, other] of [
      [client, real],
      [real, client],
    ] as const) {
      sockets.add(socket);
      socket.on('error', () => {});
      socket.on('close', () => other.destroy());
    }
    let isReadOnly = false;
    createInterface({ input: client, crlfDelay: Infinity }).on('line', (line) => {
      const [tag, command = ''] = line.split(' ');
      if (/^(LOGIN|AUTHENTICATE)$/i.test(command)) signIns += 1;
      if (/^(SELECT|EXAMINE)$/i.test(command)) isReadOnly = /^EXAMINE$/i.test(command);
      const isRefused =
        (/^APPEND$/i.test(command) && isReadOnly) ||
        /^\S+ UID SEARCH .*HEADER message-id/i.test(line) ||
        (/^EXAMINE$/i.test(command) && closed !== undefined && line.includes(closed));
      if (isRefused) client.write(`${tag} NO Not here\r\n`);
      else real.write(`${line}\r\n`, 'utf8');
    });
    createInterface({ input: real, crlfDelay: Infinity }).on('line', (line) => {
      if (line.startsWith('* OK [UIDNEXT ')) return;
      const sparse = /CAPABILITY/.test(line) ? line.replace(LEFT_OUT, '') : line;
      client.write(`${sparse.replace(/\[(COPYUID|APPENDUID) [^\]]*\] /, '')}\r\n`);
    });
  });
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve));
  return {
    port,
    signIns: () => signIns,
    /** From now on, nobody may look into the folder. */
    closeFolder: (name: string) => {
      closed = name;
    },
    close: () => {
      for (const socket of sockets) socket.destroy();
      server.close();
    },
  };
}
