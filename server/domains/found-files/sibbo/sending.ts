/** What Sibbo proposes to do with a file. It goes to people like its e-mails and replies without one. */
import type { Member } from '#server/core/accounts.ts';
import { type SibboActions, sibboAction } from '#server/core/assistant.ts';
import { Refusal } from '#server/core/refusal.ts';
import { isFileGone } from '#server/domains/files/public/access.ts';
import { writingEmail } from '#server/domains/new-emails/public/sibbo-emails.ts';
import { replying } from '#server/domains/tickets/public/sibbo-replies.ts';
import type { FileOfPlace } from '#shared/rules/sibbo.ts';
import type { ActionPayload } from '#shared/rules/sibbo-actions.ts';
import { placesFor } from '../searching/places.ts';
import { nameOfFile, openedFile } from './files.ts';

/**
 * `email` is what the e-mail or reply action keeps for itself. It is only handed back to that
 * action here, never read.
 */
type Known = { name: string; email: unknown };
type Email = ActionPayload<'email.new'>;
/** `to`: found once for the card, as the file may go to others while somebody changes the words. */
type KnownReceiver = Known & { to: Email['to'] };

/** The same e-mail without the file. */
const emailOf = (
  { subject, body, mailboxId }: ActionPayload<'file.send'>,
  { to }: Pick<KnownReceiver, 'to'>,
): Email => ({ to, subject, body, mailboxId, invoiceId: null });

/** The customer to whom it went, or from whom it came. */
function originalOf(member: Member, { fileId }: FileOfPlace): Email['to'] {
  // Only places that this member may open count, so a file that lies in chat alone, or on tickets
  // hidden from them, ends in the refusal below.
  const places = placesFor(member, [fileId]).filter(({ place }) => place === 'email');
  // Places come newest first. Received on Monday, sent on Tuesday and received again on Wednesday
  // gives Tuesday's ticket; were it never sent, Wednesday's.
  const ticketId = (places.find(({ way }) => way === 'sent') ?? places[0])?.ticketId;
  if (!ticketId) throw new Refusal(422, 'not_yet', 'This file did not go to anybody yet.');
  return { kind: 'ticket_customer', ticketId };
}

/**
 * For a document of the CRM this stores a copy, or takes the member's own recent one that no
 * message carries yet. It throws where the file is still arriving or the document is gone.
 */
const attached = async (member: Member, file: FileOfPlace): Promise<{ fileId: string }> => ({
  fileId: (await openedFile(member, file)).id,
});

/** The card says so where the file has gone since, and cannot be pressed any more. */
const withFileNow = <Card extends { file: { name: string; gone: boolean } }>(
  card: Card,
  { file: { place, fileId } }: { file: FileOfPlace },
): Card => ({ ...card, file: { ...card.file, gone: place !== 'crm' && isFileGone(fileId) } });

export const fileActions: SibboActions = {
  'file.send': sibboAction('file.send', {
    can: 'ticket.work',
    // With `earlier`, neither the name nor the receiver is looked up again; only the e-mail's own
    // part is.
    find: async (member, payload, earlier: KnownReceiver | undefined): Promise<KnownReceiver> => {
      const name = earlier?.name ?? (await nameOfFile(member, payload.file));
      const to =
        earlier?.to ?? (payload.to.kind === 'original' ? originalOf(member, payload.file) : payload.to);
      const email = await writingEmail.find?.(member, emailOf(payload, { to }), earlier?.email);
      return { name, to, email };
    },
    // The e-mail action sees only its own part: `found.email` goes in as its `found`, and the
    // `seen` that it answers takes the place of `email` beside the name and the receiver.
    propose: (member, payload, { found, ...when }) => {
      const { card, seen } = writingEmail.propose(member, emailOf(payload, found), {
        ...when,
        earlier: when.earlier?.email,
        found: found.email,
      });
      // A card with a file shows no invoice. `carryOut` puts it back as null, because the e-mail
      // action expects its own card whole.
      const { invoice: _, ...email } = card;
      return {
        card: { file: { name: found.name, gone: false }, ...email },
        seen: { ...found, email: seen },
      };
    },
    waiting: withFileNow,
    fetch: (member, { payload }) => attached(member, payload.file),
    // The receiver comes from `seen`, not from the payload: `original` worked out anew could by
    // now mean another ticket than the one on the card.
    carryOut: (member, { payload, seen, card, ...action }, file) =>
      writingEmail.carryOut(
        member,
        { ...action, payload: emailOf(payload, seen), card: { ...card, invoice: null }, seen: seen.email },
        file,
      ),
    // Both find the e-mail by the card's id alone.
    undo: (member, action, before: unknown) => writingEmail.undo?.(member, action as never, before) ?? {},
    standing: (action) => writingEmail.standing?.(action as never) ?? {},
  }),

  'file.reply': sibboAction('file.reply', {
    can: 'ticket.work',
    // A reply needs no receiver looked up, so the name is all there is to find, and `propose`
    // passes `found: undefined` on to the reply action.
    find: async (member, { file }, earlier: Known | undefined): Promise<string> =>
      earlier?.name ?? (await nameOfFile(member, file)),
    propose: (member, payload, { found: name, ...when }) => {
      const { card, seen } = replying.propose(member, payload, {
        ...when,
        earlier: when.earlier?.email,
        found: undefined,
      });
      // `isDraft` leaves the card here, and `carryOut` and `undo` both set it to false again.
      // Change the three together, or the reply action gets a card that lacks a field.
      const { isDraft: _, ...reply } = card;
      return { card: { file: { name, gone: false }, ...reply }, seen: { name, email: seen } };
    },
    waiting: withFileNow,
    fetch: (member, { payload }) => attached(member, payload.file),
    carryOut: (member, { seen, card, ...action }, file) =>
      replying.carryOut(member, { ...action, card: { ...card, isDraft: false }, seen: seen.email }, file),
    // Takes the card and `seen` apart just as `carryOut` does, so that the reply action undoes the
    // same action that it carried out.
    undo: (member, { seen, card, ...action }, before: unknown) =>
      replying.undo?.(member, { ...action, card: { ...card, isDraft: false }, seen: seen.email }, before) ??
      {},
    standing: (action) => replying.standing?.(action) ?? {},
  }),
};
