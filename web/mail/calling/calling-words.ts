/*
 * Holds the wording for choosing how to call or text. The sheet picks an entry of `KIND_WORDS` by
 * the kind of contact and passes it down to its views, which translate the words when they draw
 * them. `satisfies` asks for an entry for each kind while keeping the exact keys, so a word that
 * just one entry had could not be read where the kind is open. `{value}` takes the number's label
 * and `{app}` the name of an app.
 */
import { type Word, wordKey } from '#shared/words.ts';
import type { ContactKind, PhoneAction } from '#web/foundation/contact/calling-apps.ts';

/** What a call and a text have words of their own for. */
export const KIND_WORDS = {
  call: {
    title: wordKey('Call {value}'),
    ownAppNote: wordKey('The business phone app you call from'),
    looking: wordKey('Looking for calling apps on this phone…'),
    noneFound: wordKey('No other calling app was found on this phone. Copy number works with any app.'),
    noneFoundOnIphone: wordKey(
      'No business phone app Halvo Varno knows was found on this iPhone. Tell us which app you call from (Help, Report a problem) and we will add it. Until then, Copy number works with any app.',
    ),
    list: wordKey('Calling apps on this phone'),
    always: wordKey('Always use this for calls'),
    couldNotOpen: wordKey('{app} could not be opened on this phone. Choose your calling app again.'),
    copyNote: wordKey('For any other calling app'),
  },
  text: {
    title: wordKey('Text {value}'),
    ownAppNote: wordKey('The business phone app you text from'),
    looking: wordKey('Looking for texting apps on this phone…'),
    noneFound: wordKey('No other texting app was found on this phone. Copy number works with any app.'),
    noneFoundOnIphone: wordKey(
      'No business phone app Halvo Varno knows was found on this iPhone. Tell us which app you text from (Help, Report a problem) and we will add it. Until then, Copy number works with any app.',
    ),
    list: wordKey('Texting apps on this phone'),
    always: wordKey('Always use this for texts'),
    couldNotOpen: wordKey('{app} could not be opened on this phone. Choose your texting app again.'),
    copyNote: wordKey('For any other texting app'),
  },
} as const satisfies Record<ContactKind, Record<string, Word>>;

/**
 * Names and notes for the links, the same whether the person calls or texts. A new id in
 * `PhoneAction` does not compile until it has an entry here, and `ICONS` beside the links asks for
 * one in the same way.
 */
export const ACTION_WORDS: Record<PhoneAction['id'], { name: Word; note: Word }> = {
  phone: { name: wordKey('Phone'), note: wordKey('The calling app this device uses') },
  sms: {
    name: wordKey('Text message'),
    note: wordKey('Messages, iMessage, or the texting app this device uses'),
  },
  whatsapp: {
    name: wordKey('WhatsApp'),
    note: wordKey('Opens WhatsApp or WhatsApp Business when it is on this device'),
  },
};
