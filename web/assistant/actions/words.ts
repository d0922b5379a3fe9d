/** What a card says of the one thing that Sibbo proposes: one entry for each kind. */
import type { ActionCard, ActionCards, ActionResult, SibboAction } from '#shared/records/sibbo.ts';
import type { ActionEdit, ActionKind } from '#shared/rules/sibbo-actions.ts';
import { type ActionFailure, type ClientType, sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { shortDateTime } from '#web/foundation/format.ts';
import { translate } from '#web/foundation/words.ts';

/** Words of the card that the person can change, and where they go. */
type EditableField = {
  text: string;
  /**
   * The key under which `editOf` sends the changed text; it can differ from where the card keeps
   * it.
   */
  field: 'body' | 'title' | 'message';
  most: number;
};

type KindWords<Kind extends ActionKind> = {
  title: (card: ActionCards[Kind]) => string;
  /** What the main button says. */
  button: (card: ActionCards[Kind]) => string;
  /**
   * `result` is an empty object when the action has none, so every field read from it needs a
   * fallback.
   */
  done: (card: ActionCards[Kind], result: ActionResult) => string;
  /** Who sees it. */
  permission?: Word | ((card: ActionCards[Kind]) => Word);
  /**
   * Left out for kinds whose words are fixed; null when this particular card has nothing to
   * change.
   */
  editable?: (card: ActionCards[Kind]) => EditableField | null;
};

/**
 * These three, and `body` below, are read while the `kinds` table is being built, so they have to
 * stand above it.
 */
const TICKETS = wordKey('Only tickets you can see.');
const CRM = wordKey('Goes into Halvo CRM as you.');
const MONEY = wordKey("You see this because you're allowed to see money. Others don't.");

const body = ({ body: text }: { body: string }): EditableField => ({
  text,
  field: 'body',
  most: limits.body,
});

/**
 * The mapped type makes the compiler refuse an `ActionKind` without an entry. The functions in
 * here run only when a card is shown, which is why they may use constants that are declared
 * further down.
 */
const kinds: { [Kind in ActionKind]: KindWords<Kind> } = {
  'ticket.update': {
    title: ({ tickets }) =>
      tickets.length === 1
        ? translate('Change ticket #{number}', { number: numberOf(tickets) })
        : translate('Change {n} tickets', { n: tickets.length }),
    button: ({ tickets }) =>
      tickets.length === 1 ? translate('Do it') : translate('Do all {n}', { n: tickets.length }),
    // Whatever the result leaves out is taken from the card. With three tickets, an empty result
    // gives “3 tickets updated”. `changed: 1` without a list gives “1 ticket updated”, since three
    // candidates do not tell which one it was.
    done: ({ tickets }, { changed = tickets.length, tickets: which = tickets }) =>
      updatedText(changed, which),
    permission: TICKETS,
  },
  'ticket.reply': {
    title: ({ toName, ticket }) =>
      toName
        ? translate('Reply to {name}', { name: toName })
        : translate('Reply on ticket #{number}', { number: ticket.number }),
    button: () => translate('Send'),
    done: ({ toName }) => (toName ? translate('Sent to {name}', { name: toName }) : translate('Reply sent')),
    permission: TICKETS,
    editable: body,
  },
  'email.new': {
    title: ({ toName }) => (toName ? translate('Email to {name}', { name: toName }) : translate('New email')),
    button: () => translate('Send'),
    done: ({ toName }) =>
      toName ? translate('Email sent to {name}', { name: toName }) : translate('Email sent'),
    editable: body,
  },
  'ticket.reminder': {
    title: ({ ticket }) => translate('Remind me about ticket #{number}', { number: ticket.number }),
    button: () => translate('Set reminder'),
    done: () => translate('Reminder set'),
    permission: TICKETS,
  },
  'crm.task': {
    title: () => translate('Add a CRM task?'),
    button: () => translate('Add task'),
    done: () => translate('Task added in Halvo CRM'),
    permission: CRM,
    // A task has its title as its editable text, so the edit goes out under `title` with that
    // field's own limit.
    editable: ({ title }) => ({ text: title, field: 'title', most: limits.title }),
  },
  'crm.note': {
    title: ({ client }) => translate('Add a note to {name}?', { name: client.name }),
    button: () => translate('Add note'),
    done: () => translate('Note added in Halvo CRM'),
    permission: CRM,
    // `most` has to come after the spread, or the limit for a body would replace the one for a
    // note.
    editable: (card) => ({ ...body(card), most: limits.note }),
  },
  'crm.appointment': {
    title: ({ reply }) => (reply ? translate('Book in Halvo CRM and reply') : translate('Book in Halvo CRM')),
    button: ({ reply }) => (reply ? translate('Book and reply') : translate('Book')),
    done: ({ reply, start }, { email }) => {
      const when = shortDateTime(start);
      // No `email` in the result counts as sent; another value than `sent` drops the reply from
      // the sentence, and the booking is still told.
      const isSent = reply && (email === undefined || email === 'sent');
      return isSent
        ? translate('Booked {when} · reply sent', { when })
        : translate('Booked {when}', { when });
    },
    permission: CRM,
    // The text comes from `reply.body` but is sent back as `message`. Without a reply this gives
    // null, so there is nothing to edit.
    editable: ({ reply }) => reply && { text: reply.body, field: 'message', most: limits.body },
  },
  'crm.invoice': {
    title: ({ client }) => translate('Invoice for {name}', { name: client.name }),
    button: ({ send }) => (send ? translate('Send invoice') : translate('Save draft')),
    // An invoice is called sent only if the card asked for it and the result says it was emailed.
    // Otherwise it reads as a draft, even where `send` was true. The number is added when the
    // result has one.
    done: ({ send }, { emailed, number }) => {
      if (!send || !emailed) return translate('Invoice saved as a draft');
      return number ? translate('Invoice {number} sent', { number }) : translate('Invoice sent');
    },
    permission: MONEY,
    // A draft's message cannot be edited, and neither can an empty one.
    editable: ({ send, message }) =>
      send && message ? { text: message, field: 'message', most: LONGEST_INVOICE_MESSAGE } : null,
  },
  'crm.quote': {
    title: ({ client }) => translate('Quote for {name}', { name: client.name }),
    button: () => translate('Save draft'),
    done: () => translate('Quote saved as a draft'),
    permission: MONEY,
  },
  'crm.client': {
    title: ({ name }) => translate('Add {name} to Halvo CRM?', { name }),
    button: () => translate('Add client'),
    done: () => translate('Client added in Halvo CRM'),
    permission: CRM,
  },
  'board.from_meeting': {
    title: () => translate('Make a Lumra board'),
    button: () => translate('Make board'),
    done: () => translate('Board made'),
  },
  'board.make': {
    title: ({ title }) => translate('Lumra board: {title}', { title }),
    button: () => translate('Make board'),
    done: () => translate('Board made'),
  },
  'file.send': {
    title: ({ toName, file }) =>
      toName
        ? translate('Send {file} to {name} again', { file: file.name, name: toName })
        : translate('Send {file} again', { file: file.name }),
    button: () => translate('Send'),
    done: sentWithFile,
    editable: body,
  },
  'file.reply': {
    title: ({ file }) => translate('Attach {file} to a reply', { file: file.name }),
    button: () => translate('Send'),
    done: sentWithFile,
    permission: TICKETS,
    editable: body,
  },
  'file.to_crm': {
    title: ({ file, client }) =>
      translate('Save {file} to {name} in Halvo CRM?', { file: file.name, name: client.name }),
    button: () => translate('Save to Halvo CRM'),
    done: () => translate('Saved in Halvo CRM'),
    permission: CRM,
  },
  'memory.save': {
    // `about.client` is there to read only once `me` has been ruled out, here and in `permission`.
    title: ({ about }) =>
      about.kind === 'me'
        ? translate('Remember this about you?')
        : translate('Remember this about {name}?', { name: about.client.name }),
    button: () => translate('Remember'),
    done: () => translate('Sibbo will remember'),
    // The one permission that depends on the card: what is remembered about the person is theirs
    // alone, and what is about a client gets the CRM line.
    permission: ({ about }) =>
      about.kind === 'me' ? wordKey('Only you see what Sibbo remembers about you.') : CRM,
  },
  'memory.sorted': {
    title: ({ client }) => translate('Mark this sorted for {name}?', { name: client.name }),
    button: () => translate('Mark sorted'),
    done: () => translate('Marked sorted'),
    permission: CRM,
  },
  'crm.client_type': {
    // The label is translated first and then put into the sentence, as in “Make Oakfield a top
    // client?”. Without a type the card clears the one that is set.
    title: ({ client: { name }, type }) =>
      type
        ? translate('Make {name} a {type}?', { name, type: translate(clientTypeLabel[type]) })
        : translate('Clear the client type of {name}?', { name }),
    button: () => translate('Set type'),
    done: () => translate('Client type set'),
    permission: CRM,
  },
  'crm.contact': {
    title: ({ client }) => translate('New contact details for {name}?', { name: client.name }),
    button: () => translate('Update'),
    done: () => translate('Contact details updated in Halvo CRM'),
    permission: CRM,
  },
  'team.nickname': {
    title: ({ who, nickname, current }) =>
      who.kind === 'me' ? ownNicknameTitle(nickname, current) : nicknameTitle(who.name, nickname, current),
    // A missing nickname means removal, for the button and the done words alike; the titles follow
    // the same rule.
    button: ({ nickname }) => (nickname ? translate('Save') : translate('Remove')),
    done: ({ nickname }) => (nickname ? translate('Nickname saved') : translate('Nickname removed')),
    permission: wordKey('Everyone on the team sees it. Sibbo uses it too.'),
  },
};

const LONGEST_INVOICE_MESSAGE = 5000;

/**
 * These stand in the middle of a sentence, after “Make {name} a”, so they are lower case and have
 * no article.
 */
export const clientTypeLabel: Record<ClientType, Word> = {
  top: wordKey('top client'),
  good: wordKey('good client'),
  regular: wordKey('regular client'),
  troublemaker: wordKey('difficult client'),
};

/**
 * Takes the first ticket of the list; an empty list gives an empty string instead of throwing.
 * Callers check for a length of one first.
 */
const numberOf = ([ticket]: ActionCards['ticket.update']['tickets']) => ticket?.number ?? '';

/** `which`: those that were. */
export const updatedText = (n: number, which: ActionCards['ticket.update']['tickets']): string =>
  n === 1 && which.length === 1
    ? translate('Ticket #{number} updated', { number: numberOf(which) })
    : n === 1
      ? translate('1 ticket updated')
      : translate('{n} tickets updated', { n });

/**
 * A function declaration is hoisted, so the table above can name it directly as `done`, which a
 * `const` at this place would not allow.
 */
function sentWithFile({ toName, file }: Pick<ActionCards['file.send'], 'toName' | 'file'>): string {
  return toName
    ? translate('Sent to {name} with {file}', { name: toName, file: file.name })
    : translate('Sent with {file}', { file: file.name });
}

/**
 * A new nickname wins over the current one. With `nickname` null and `current` “Chief” this asks
 * “Stop calling you Chief?”; with both null it asks to remove the nickname without naming it.
 */
function ownNicknameTitle(nickname: string | null, current: string | null): string {
  if (nickname) return translate('Save “{nickname}” as what people here call you?', { nickname });
  return current
    ? translate('Stop calling you {nickname}?', { nickname: current })
    : translate('Remove your nickname?');
}

function nicknameTitle(name: string, nickname: string | null, current: string | null): string {
  if (nickname) return translate('Save “{nickname}” as what people call {name}?', { nickname, name });
  return current
    ? translate('Stop calling {name} {nickname}?', { name, nickname: current })
    : translate("Remove {name}'s nickname?", { name });
}

// A card's kind tells which words are its own, which the compiler cannot follow through the table.
const wordsOf = ({ kind }: ActionCard) => kinds[kind] as KindWords<ActionKind>;
type AnyCard = ActionCards[ActionKind];

export const actionTitle = (card: ActionCard): string => wordsOf(card).title(card);
export const actionButtonWord = (card: ActionCard): string => wordsOf(card).button(card);
/**
 * `done` takes its second argument apart, which would throw on null, so an action without a result
 * passes an empty object.
 */
export const actionDoneWords = ({ card, result }: SibboAction): string =>
  wordsOf(card).done(card, result ?? {});
/**
 * Kinds without `editable` give undefined here, which becomes null, so callers have one value to
 * test for “nothing to edit”.
 */
export const actionEditableField = (card: ActionCard): EditableField | null =>
  wordsOf(card).editable?.(card) ?? null;

/**
 * Null where the kind has no such line, as with `email.new` or the board kinds. A permission is
 * either a fixed word or a function of the card, and both end in `translate`.
 */
export function actionPermissionLine(card: ActionCard): string | null {
  const { permission } = wordsOf(card);
  if (!permission) return null;
  return translate(typeof permission === 'function' ? permission(card as AnyCard as never) : permission);
}

/**
 * The field's name becomes the key: field `message` with the text “Hi” gives `{ message: 'Hi' }`.
 * The text goes in as it is, so trimming is up to the caller.
 */
export const editOf = ({ field }: EditableField, text: string): ActionEdit => ({ [field]: text });

/** Whose who-sees-this line stands for all of them. */
export function actionCardGroup({ kind }: Pick<SibboAction, 'kind'>): 'tickets' | 'money' | 'team' | 'crm' {
  // `file.reply` does not start with `ticket.` but carries the same permission line, so it is
  // named here. What none of these tests catches ends up as `crm`, a newly added kind included.
  if (kind.startsWith('ticket.') || kind === 'file.reply') return 'tickets';
  if (kind === 'crm.invoice' || kind === 'crm.quote') return 'money';
  return kind === 'team.nickname' ? 'team' : 'crm';
}

export const cardFile = (card: ActionCard) => ('file' in card ? card.file : null);

/**
 * An appointment keeps the name inside its reply, one level deeper than other cards do. Null means
 * that there is no name to show, and `GoesOut` then words its toast without one.
 */
export function cardToName(card: ActionCard): string | null {
  if (card.kind === 'crm.appointment') return card.reply?.toName ?? null;
  return 'toName' in card ? card.toName : null;
}

const actionFailureWords: Record<ActionFailure, Word> = {
  gone: wordKey('That is no longer there.'),
  not_allowed: wordKey("You don't have access to do that."),
  not_connected: wordKey("Halvo CRM isn't connected."),
  not_member: wordKey("You aren't in Halvo CRM for this vavado yet."),
  not_yet: wordKey("Sibbo can't do that yet."),
  crm_refused: wordKey("Halvo CRM didn't accept that."),
  filed: wordKey('This file is already in Halvo CRM.'),
  unavailable: wordKey("That didn't go through. Try again in a moment."),
  too_late: wordKey("It's too late to undo that."),
  changed: wordKey('That changed since Sibbo looked. Ask again.'),
  dismissed: wordKey('Not now'),
};

/** `card`: whose failure it is; missing where there never was a card. */
export function actionFailureText(code: ActionFailure | null, card?: ActionCard): string {
  // Only a teammate's nickname has a refusal of its own. For the person's own nickname,
  // `not_allowed` falls through to the general words.
  const isTeammate = card?.kind === 'team.nickname' && card.who.kind === 'teammate';
  if (code === 'not_allowed' && isTeammate) {
    return translate("Only an Owner or Administrator can set a teammate's nickname.");
  }
  // A null code reads like `unavailable`: it did not go through, try again.
  return translate(actionFailureWords[code ?? 'unavailable']);
}
