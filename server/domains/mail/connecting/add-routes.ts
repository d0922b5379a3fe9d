/*
 * Answers requests to look up the mail servers of an address and to add a mailbox. Adding tries
 * the given logins first, outside the write, and then saves the mailbox, its logins and its
 * reading places in one write. Since the servers take time to answer, a repeated request is looked
 * for both before and inside that write.
 */
import { write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { discoverMailboxRule, type MailServer, newMailboxRule } from '#shared/rules/mailboxes.ts';
import { readWhatIsNew } from '../reading/imap-connections.ts';
import { keepPlaces } from '../reading/places.ts';
import { addedJustNow, addMailbox, needFreeAddress, needMayAdd } from './adding.ts';
import { discover } from './discovery/discover.ts';
import { type PasswordLogin, saveMailServer } from './mail-servers.ts';
import { signInToSmtp } from './sign-in.ts';
import { orRefusal, takesForwardedMail, tryImap } from './trying.ts';

export const addRoutes = [
  route(
    'POST',
    '/mailboxes/discover',
    { can: 'ticket.work', body: discoverMailboxRule },
    ({ member, body }) => {
      needMayAdd(member);
      return discover(body.address);
    },
  ),
  route('POST', '/mailboxes', { can: 'ticket.work', body: newMailboxRule }, async ({ member, body }) => {
    const { name, address, inbound, signature, access, membershipIds } = body;
    const wanted = { access, membershipIds };
    // Comes before the checks below: the mailbox from the first request already takes up the
    // address and counts towards the person's limit, so a repeat would be refused.
    const known = addedJustNow(member, address, wanted);
    if (known) return known;
    needMayAdd(member);
    needFreeAddress(member, address);
    if (inbound === 'forwarding' && !takesForwardedMail()) {
      throw new Refusal(422, 'invalid', 'Forwarded email cannot reach this server yet.', ['inbound']);
    }
    const imap = inbound === 'imap' ? needLogin(body.imap, 'imap') : null;
    const smtp = body.smtp ? needLogin(body.smtp, 'smtp') : null;
    // Signing in comes before the write, so a refused login leaves nothing behind. Mailboxes with
    // forwarded mail have no places to keep.
    const places = imap ? await orRefusal('imap', tryImap(imap)) : {};
    const maxEmailBytes = smtp ? await orRefusal('smtp', signInToSmtp(smtp)) : null;
    // Called by `addMailbox` inside the write, once the row with this id is there.
    const keepLogin = (id: string) => {
      saveMailServer(id, 'imap', imap);
      saveMailServer(id, 'smtp', smtp);
      keepPlaces(id, places);
    };
    const mailbox = { name, address, inbound, connection: 'password', signature, maxEmailBytes } as const;
    const added = write(
      () =>
        // The same request may have come a second time while the servers were asked.
        addedJustNow(member, address, wanted) ?? addMailbox(member, mailbox, wanted, keepLogin),
    );
    readWhatIsNew();
    return added;
  }),
];

function needLogin(server: MailServer | undefined, field: string): PasswordLogin {
  if (!server) throw new Refusal(422, 'invalid', 'Enter the mail server.', [field]);
  const { password, ...rest } = server;
  // The narrowed password is put back below, so that the result has one for certain.
  if (password === undefined) {
    throw new Refusal(422, 'invalid', 'Enter the password of the mailbox.', [`${field}.password`]);
  }
  return { ...rest, password };
}
