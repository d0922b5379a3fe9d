/*
 * Checks each way of finding a mail server in turn: known providers by address or by mail
 * exchange, the public list, and guessing. The lookups are passed in, so no test asks the network.
 * Each case gives only the answers that matter to it and the part of the result it is about.
 */
import { expect, test } from 'vitest';
import { discover } from './discover.ts';
import type { Lookups } from './lookups.ts';

/**
 * Finds nothing anywhere. A case lays its own answers over these.
 */
const nothing: Lookups = { mx: async () => [], directory: async () => undefined, isThere: async () => false };

/**
 * Only the third incoming server will do: the first is POP3 and the second is without TLS. Its
 * user name stands for the part before the @.
 */
const listed = `<clientConfig><emailProvider id="small.example">
  <displayName>Small Hosting</displayName>
  <incomingServer type="pop3"><hostname>pop.small.example</hostname><port>995</port></incomingServer>
  <incomingServer type="imap"><hostname>in.small.example</hostname><port>143</port>
    <socketType>plain</socketType></incomingServer>
  <incomingServer type="imap"><hostname>in.small.example</hostname><port>993</port>
    <socketType>SSL</socketType><username>%EMAILLOCALPART%</username></incomingServer>
  <outgoingServer type="smtp"><hostname>out.small.example</hostname><port>587</port>
    <socketType>STARTTLS</socketType><username>%EMAILADDRESS%</username></outgoingServer>
</emailProvider></clientConfig>`;

test.each<[string, string, Partial<Lookups>, object]>([
  [
    'an address of a provider we know',
    'ann@gmail.com',
    {},
    { kind: 'provider', provider: 'Gmail', source: 'list', connect: 'google', password: 'app_password' },
  ],
  [
    'a domain of its own there',
    'info@marlow.example',
    { mx: async () => ['marlow-example.mail.protection.outlook.com'], directory: async () => listed },
    { provider: 'Microsoft', source: 'mx', connect: 'microsoft', password: 'not_supported' },
  ],
  [
    'a domain that only sounds like one of them',
    'info@marlow.example',
    { mx: async () => ['mx.notgoogle.com'] },
    { kind: 'unknown', provider: null, imap: null, smtp: null },
  ],
  [
    'one from the public list, never in the clear',
    'info@marlow.example',
    { directory: async () => listed },
    {
      provider: 'Small Hosting',
      source: 'directory',
      imap: { host: 'in.small.example', port: 993, secure: true, username: 'local_part' },
      smtp: { host: 'out.small.example', port: 587, secure: false, username: 'address' },
    },
  ],
  [
    'a domain whose mail goes to a host from that list',
    'info@marlow.example',
    {
      // Without its first part this is mail.small.co.example. The names tried from it are
      // small.co.example and co.example, and the list knows the first.
      mx: async () => ['mx1.mail.small.co.example'],
      directory: async (domain) => (domain === 'small.co.example' ? listed : undefined),
    },
    { provider: 'Small Hosting', domain: 'marlow.example', source: 'mx', imap: { host: 'in.small.example' } },
  ],
  [
    'one that has the usual names',
    'info@marlow.example',
    {
      // Only the second pair of names answers. The page from the directory holds no server
      // element, so it counts as not listed.
      isThere: async (host) => host === 'mail.marlow.example',
      directory: async () => '<html>Not here</html>',
    },
    {
      kind: 'guessed',
      source: 'guess',
      imap: { host: 'mail.marlow.example', port: 993 },
      smtp: { port: 465 },
    },
  ],
])('finds %s', async (_, address, answers, found) => {
  expect(await discover(address, { ...nothing, ...answers })).toMatchObject(found);
});
