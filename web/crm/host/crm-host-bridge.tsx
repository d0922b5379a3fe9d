/*
 * Connects the app to the CRM page that shows it in a frame. Messages from that page are parsed,
 * then handed to one switch that navigates, passes on a share, starts a call or mail, or opens a
 * dialog by setting state. Three pieces of state hold what is open: one ticket, one discussion,
 * and a list of emails that can be open side by side. In the other direction, useTellHost reports
 * to the page, and an email that could not be opened is answered at once.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { useNavigate } from 'react-router';
import type { CrmOutboxEmail } from '#shared/records/crm.ts';
import type { CrmHostMessage, CrmHostMessageOf } from '#shared/rules/crm-host.ts';
import { THEME_IDS } from '#shared/vocabulary/appearance.ts';
import { ApiError } from '#web/foundation/api.ts';
import { onCrmHostMessage, postToCrmHost } from '#web/foundation/host/crm-embed.ts';
import { wearTheme } from '#web/foundation/look/appearance.ts';
import { callNumber, emailAction, textNumber } from '#web/foundation/openers.ts';
import { vavadoSettingsQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { CrmOutboxCompose } from '#web/mail/public/crm-outbox-compose.tsx';
import { NewTicketDialog } from '#web/tickets/public/new-ticket-dialog.tsx';
import { openOutboxEmail } from '../queries.ts';
import { DiscussInPicker } from './discuss-in-picker.tsx';
import { openHostNotification } from './open-notification.ts';
import { deliverCrmShare, holdCrmShare, refuseCrmShare, replyToShareRequest } from './shared-records.ts';
import { useTellHost } from './tell-host.ts';

/** `asked`: tells it from others for the same client. */
type NewTicket = { asked: number; subject: string; client?: { id: string; name: string } };

/** Does what the CRM's page asks of the app in its frame, and tells it what happens here. */
export function CrmHostBridge() {
  // Called for its effect alone; the rest of this component deals with incoming messages.
  useTellHost();
  const navigate = useNavigate();
  const toast = useToast();
  const tellFailure = useFailureToast();
  const [ticket, setTicket] = useState<NewTicket | null>(null);
  const [discussed, setDiscussed] = useState<CrmHostMessageOf<'crm:discuss'> | null>(null);
  /** Each stays until it was sent or closed, below those that came after it: nothing written in it is lost. */
  const [emails, setEmails] = useState<readonly CrmOutboxEmail[]>([]);

  async function beginTicket({ clientId, clientName, subject = '' }: CrmHostMessageOf<'crm:new-ticket'>) {
    // A failed load is reported through tellFailure, which leaves no settings, and the next line
    // ends the request. The permission is checked before the dialog opens, so nobody fills in a
    // ticket they may not create.
    const settings = await appQueryCache.fetchQuery(vavadoSettingsQuery).catch(tellFailure);
    if (!settings) return;
    if (!settings.internalTickets.canCreate) {
      toast(translate("You can't create tickets in Halvo Varno; ask an Owner or Administrator"), 'error');
      return;
    }
    // What was written for another client is there again when it is asked for again.
    const client = clientId && clientName ? { client: { id: clientId, name: clientName } } : {};
    // The count becomes the dialog's key, so a second request while the first is open goes from 1
    // to 2 and mounts a fresh dialog even for the same client and subject. The client is passed
    // only when both id and name came with the message.
    setTicket((before) => ({ asked: (before?.asked ?? 0) + 1, subject, ...client }));
  }

  async function composeEmail({ emailId }: CrmHostMessageOf<'crm:compose-email'>) {
    try {
      const email = await openOutboxEmail(emailId);
      // Asking twice for the same email leaves the one already open untouched, with what was
      // written in it. The check runs inside the updater, so it also holds when two requests
      // overlap.
      setEmails((open) => (open.some(({ item }) => item.id === email.item.id) ? open : [...open, email]));
    } catch (error) {
      // An ApiError carries a message meant to be read; anything else gets a general sentence.
      const isTold = error instanceof ApiError;
      toast(isTold ? error.message : translate('Halvo Varno could not open this email'), 'error');
      // Tells the page that this email is done with and was not sent, since no compose window will
      // open to report it.
      postToCrmHost({ v: 1, type: 'varno:compose-done', emailId, sent: false });
    }
  }

  // A share with a requestId answers a message box that asked for one and goes back to that
  // request alone. One without was started on the CRM's side, and goes to a message box that takes
  // it or is held until one opens.
  function takeShare(message: CrmHostMessageOf<'crm:share'>) {
    if (message.requestId !== null) {
      replyToShareRequest(message.requestId, message);
      return;
    }
    // Tried before holding, so a share that was delivered is not kept for a second message box as
    // well.
    if (deliverCrmShare(message)) return;
    holdCrmShare(message);
    toast(
      translate('Open a conversation or a ticket within a minute and it goes into the message box there'),
    );
  }

  // An effect event sees the values of the latest render without being a dependency, which lets
  // the effect below subscribe once and not on each render.
  const act = useEffectEvent((message: CrmHostMessage): void => {
    switch (message.type) {
      case 'crm:hello': {
        // Looked up in the known ids, so a theme this app does not have changes nothing.
        const theme = THEME_IDS.find((known) => known === message.theme);
        if (theme) wearTheme(theme);
        break;
      }
      case 'crm:open-client':
        // The id comes from outside and is encoded, so that characters such as & cannot add to the
        // query.
        void navigate(`/app/inbox?view=all&client=${encodeURIComponent(message.clientId)}`);
        break;
      case 'crm:new-ticket':
        void beginTicket(message);
        break;
      case 'crm:share':
        takeShare(message);
        break;
      case 'crm:share-refused':
        // The message box that asked for it tells the person.
        if (!refuseCrmShare(message.requestId, message.reason)) {
          toast(translate('Halvo CRM did not allow that'), 'error');
        }
        break;
      case 'crm:new-email':
        // The mailto link is the fallback for when emailAction does not take the address on.
        if (!emailAction(message.to)) follow(`mailto:${message.to}`);
        break;
      case 'crm:contact':
        contact(message);
        break;
      case 'crm:open-notification':
        // An empty path means there is nowhere to go, and the page stays where it is.
        void openHostNotification(message).then((path) => path && navigate(path));
        break;
      case 'crm:discuss':
        setDiscussed(message);
        break;
      case 'crm:compose-email':
        void composeEmail(message);
        break;
    }
  });

  // The parser starts loading with the subscription, and each message waits for that same promise.
  // Messages that arrive during the load are therefore kept and handled in the order they came.
  useEffect(() => {
    // oxlint-disable-next-line no-restricted-imports -- on demand
    const rules = import('#shared/rules/crm-host.ts');
    const take = async (data: unknown) => {
      const message = (await rules).parseCrmMessage(data);
      // What the parser does not recognise is dropped without a word.
      if (message) act(message);
    };
    // The returned function is the effect's cleanup, so the listener goes when the bridge
    // unmounts.
    return onCrmHostMessage((data) => void take(data));
  }, []);

  return (
    <>
      {ticket && (
        <NewTicketDialog
          key={ticket.asked}
          subject={ticket.subject}
          client={ticket.client}
          // One that was still being made may end below a newer one.
          onClose={() => setTicket((open) => (open === ticket ? null : open))}
        />
      )}
      {discussed && (
        <DiscussInPicker
          key={discussed.token}
          share={discussed}
          onClose={() => setDiscussed((open) => (open === discussed ? null : open))}
        />
      )}
      {emails.map((email) => (
        <CrmOutboxCompose
          key={email.item.id}
          email={email}
          onClose={() => setEmails((open) => open.filter((one) => one !== email))}
        />
      ))}
    </>
  );
}

function contact({ kind, tel, label }: CrmHostMessageOf<'crm:contact'>): void {
  // Keeps digits and plus signs alone: "+1 (555) 010-99" becomes "tel:+155501099".
  const number = `tel:${tel.replaceAll(/[^\d+]/g, '')}`;
  // Texts have no fallback here, while a call that callNumber does not take on is opened as a tel
  // link.
  if (kind === 'text') textNumber(number, label);
  else if (!callNumber(number, label)) follow(number);
}

/** Opens an address that belongs to another app, and leaves this page as it is. */
function follow(href: string): void {
  // The link is not put into the document; a click on it works all the same.
  const link = Object.assign(document.createElement('a'), { href, rel: 'noopener' });
  link.click();
}
