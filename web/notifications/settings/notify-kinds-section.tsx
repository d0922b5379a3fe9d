/*
 * Shows a tick box for each kind of notification that concerns the person and saves the kinds
 * switched off. KINDS supplies the words and the audience, while NOTIFICATION_KINDS sets the
 * order. Because only exclusions are stored, a kind absent from pushOff appears ticked.
 */
import type { MemberRole } from '#shared/vocabulary/membership.ts';
import { NOTIFICATION_KINDS, type NotificationKind } from '#shared/vocabulary/notifications.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { useCan, useMe } from '#web/foundation/me.tsx';
import { translate } from '#web/foundation/words.ts';
import { Tick } from './choices.tsx';
import { Section } from './section.tsx';
import type { SettingsController } from './use-notification-settings.ts';

/**
 * The audience is everybody, whoever holds the 'ticket.view' permission, or the members with one
 * of the listed roles.
 */
type Kind = { label: Word; hint: Word; for: 'everyone' | 'tickets' | readonly MemberRole[] };

/**
 * The Record type demands an entry for each kind, so a new kind does not compile until it has
 * words and an audience here. The words are keys, translated when drawn.
 */
const KINDS: Record<NotificationKind, Kind> = {
  direct: {
    label: wordKey('Direct messages'),
    hint: wordKey('Messages to you, and in groups you are in.'),
    for: 'everyone',
  },
  mention: { label: wordKey('Mentions'), hint: wordKey('When someone tags you with @.'), for: 'everyone' },
  thread_reply: {
    label: wordKey('Replies in threads you follow'),
    hint: wordKey('Threads you started, replied in or chose to follow.'),
    for: 'everyone',
  },
  ticket_discussion: {
    label: wordKey('Ticket discussions'),
    hint: wordKey('Your team’s messages about a ticket you are part of.'),
    for: 'tickets',
  },
  assigned: {
    label: wordKey('Tickets assigned to you'),
    hint: wordKey('By a person or a sorting rule.'),
    for: 'tickets',
  },
  reminder: {
    label: wordKey('Ticket reminders'),
    hint: wordKey('The reminders you set with “Remind me”.'),
    for: 'tickets',
  },
  bounced: {
    label: wordKey('Replies that could not be delivered'),
    hint: wordKey('When a customer’s email server refuses your reply.'),
    for: 'tickets',
  },
  live_chat: {
    label: wordKey('Live chat'),
    hint: wordKey('When a visitor writes or sends a file in the chat on your website.'),
    for: 'tickets',
  },
  checkin: {
    label: wordKey('Weekly check-ins'),
    hint: wordKey('When your team’s weekly check-in is ready.'),
    for: ['owner', 'admin', 'manager'],
  },
  suggestion: {
    label: wordKey('Halvo Qimo suggestions'),
    hint: wordKey('When Halvo Qimo suggests a sorting rule or a change.'),
    for: ['owner', 'admin'],
  },
  hot_lead: {
    label: wordKey('Hot leads from your website'),
    hint: wordKey('When Halvo Qimo passes a chat on your website to your team as a hot lead.'),
    for: 'tickets',
  },
  new_ticket: {
    label: wordKey('New tickets'),
    hint: wordKey('A new email or chat nobody has yet, in an inbox you can see.'),
    for: 'tickets',
  },
};

/**
 * The new-ticket popups field writes to pushOff too, adding or removing 'new_ticket', so both must
 * keep the entries they do not own.
 */
export function NotifyKindsSection({ value: { pushOff }, change }: SettingsController) {
  const can = useCan();
  // Undefined without a membership, and then no kind reserved for certain roles is shown.
  const role = useMe().me.membership?.role;
  const concerns = ({ for: whom }: Kind) => {
    if (whom === 'everyone') return true;
    // A manager, for example, gets 'checkin' but not 'suggestion', whose list holds only owner and
    // admin.
    return whom === 'tickets' ? can('ticket.view') : role !== undefined && whom.includes(role);
  };
  return (
    <Section
      title={translate('Notify me about')}
      lead={translate(
        'On your phones and browsers. What you switch off still shows in My Work and on the badge. Channel messages are chosen per channel, below.',
      )}
    >
      <div>
        {NOTIFICATION_KINDS.filter((kind) => concerns(KINDS[kind])).map((kind) => (
          <Tick
            key={kind}
            label={translate(KINDS[kind].label)}
            hint={translate(KINDS[kind].hint)}
            checked={!pushOff.includes(kind)}
            onChange={(isOn) => {
              // Removing the kind first prevents duplicates: from ['mention'], unticking 'direct'
              // gives ['mention', 'direct'], and ticking it again gives ['mention'].
              const others = pushOff.filter((off) => off !== kind);
              // Starts from the whole list, so kinds hidden from this person keep their stored
              // state.
              change({ pushOff: isOn ? others : [...others, kind] });
            }}
          />
        ))}
      </div>
    </Section>
  );
}
