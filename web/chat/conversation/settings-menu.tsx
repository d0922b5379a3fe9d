/*
 * Builds the menu of a conversation: the panels of other features, the choice of how much to be
 * notified, and the settings the person’s rights allow. Most items close the menu and hand over to
 * the caller through onPanel or onOpen. Two things are sent from here: leaving a channel and a new
 * notification level, each followed by a toast. A level locked by the channel’s rule is answered
 * with an explanation and no request.
 */
import { BellRing, Ellipsis, LogOut, Mail, SquarePen, UserRoundPlus } from 'lucide-react';
import { Fragment } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import type { NotifyLevel } from '#shared/vocabulary/chat.ts';
import { wordKey } from '#shared/words.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Menu } from '#web/foundation/ui/menu.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { leaveChannel, setNotifyLevel } from '../channels/queries.ts';
import type { OpenSettings } from '../channels/settings-dialogs.tsx';
import { panels } from '../features.ts';
import { menuItems } from '../rows/menu-items.tsx';

/**
 * The words of the choices. They are stored as keys and translated when drawn, so they follow the
 * language in use at that time. The satisfies clause makes a new NotifyLevel fail to compile until
 * it has words here and in the next table.
 */
const LEVELS = {
  all: wordKey('All new messages'),
  mentions: wordKey('Only @mentions'),
  muted: wordKey('Mute (mentions still reach you)'),
} as const satisfies Record<NotifyLevel, string>;

/**
 * What the toast says once a level has been saved.
 */
const CHOSEN = {
  all: wordKey('You will be notified about every new message here.'),
  mentions: wordKey('You will be notified when someone mentions you here.'),
  muted: wordKey('Muted. You still hear about mentions.'),
} as const satisfies Record<NotifyLevel, string>;

type SettingsMenuProps = {
  conversation: Conversation;
  onOpen: OpenSettings;
  /** Opens or closes another feature's panel. */
  onPanel: (name: string) => void;
};

export function SettingsMenu({ conversation, onOpen, onPanel }: SettingsMenuProps) {
  const { id, kind, self, emailAddress, can } = conversation;
  const toast = useToast();
  const name = conversationTitle(conversation);
  // Leaves at the first click, without a question. The toast comes after the request has
  // succeeded.
  const leaving = useAction(
    () => leaveChannel(id),
    () => {
      toast(translate('You left {name}', { name }));
    },
  );
  return (
    <Menu
      trigger={(attributes) => (
        <IconButton label={translate('Conversation settings')} icon={<Ellipsis />} {...attributes} />
      )}
      items={(close) => {
        // Each item made with this has the menu’s close at hand, which is why it is built inside
        // items and not once for the component.
        const item = menuItems(close);
        return (
          <>
            {panels.map(({ name, icon, label }) => (
              <Fragment key={name}>{item(icon, translate(label), () => onPanel(name))}</Fragment>
            ))}
            <LevelChoice conversation={conversation} close={close} />
            {kind === 'channel' &&
              can.manage &&
              item(<BellRing />, translate('Notifications for everyone'), () => onOpen('rule'))}
            {(can.addMembers || can.manage || can.rename || kind === 'channel') && <hr />}
            {can.addMembers && !self && item(<UserRoundPlus />, translate('Add people'), () => onOpen('add'))}
            {(can.manage || can.rename) &&
              item(
                <SquarePen />,
                kind === 'channel' ? translate('Edit channel') : translate('Edit description'),
                () => onOpen('edit'),
              )}
            {kind === 'channel' &&
              (emailAddress || can.changeEmail) &&
              item(<Mail />, translate('Email address for this channel'), () => onOpen('email'))}
            {kind === 'channel' &&
              item(<LogOut />, translate('Leave {name}', { name }), () => leaving.mutate())}
          </>
        );
      }}
    />
  );
}

/** How much the person wants to hear of the conversation. */
function LevelChoice({ conversation, close }: { conversation: Conversation; close: () => void }) {
  const { kind, notify, rule, can } = conversation;
  const choose = useChooseLevel(conversation);
  // Outside channels "mentions" is not offered, so a group has two choices.
  const levels = kind === 'channel' ? (['all', 'mentions', 'muted'] as const) : (['all', 'muted'] as const);
  // A group or direct conversation may still carry the level "mentions". It is shown as "all"
  // then, because otherwise no choice would be marked.
  const chosen = kind !== 'channel' && notify === 'mentions' ? 'all' : notify;
  return (
    <>
      <p>{translate('Notify me about')}</p>
      {rule && <p>{ruleText(rule)}</p>}
      {levels.map((level) => (
        <button
          key={level}
          type="button"
          role="menuitemradio"
          aria-checked={level === chosen}
          aria-disabled={(rule?.locked && !can.manage) || undefined}
          onClick={() => {
            // The buttons are marked with aria-disabled and not with disabled, so a click on a
            // locked level still arrives here.
            close();
            // With a locked rule even the chosen level is passed on, so that the person gets the
            // explanation. Without one, a click on the chosen level just closes the menu and sends
            // nothing.
            if (rule?.locked || level !== chosen) choose(level);
          }}
        >
          {translate(LEVELS[level])}
        </button>
      ))}
    </>
  );
}

/**
 * Gives the function that LevelChoice calls with the level picked. Both hooks run before the rule
 * is looked at, since hooks must be called in the same order in each render.
 */
function useChooseLevel({ id, rule }: Conversation): (level: NotifyLevel) => void {
  const toast = useToast();
  // The answer of the server is ignored; the toast is chosen by the level that was sent. Picking
  // "muted" gives "Muted. You still hear about mentions."
  const { mutate } = useAction(
    (level: NotifyLevel) => setNotifyLevel(id, level),
    (_, level) => {
      toast(translate(CHOSEN[level]));
    },
  );
  return rule?.locked
    ? () => toast(translate('This channel’s notifications are set for everyone by its manager.'))
    : mutate;
}

/**
 * Tells the channel’s rule above the choices. The level "all" with locked set reads "Set for
 * everyone by the channel: all new messages (people can’t change it)"; without the lock the part
 * in brackets is left out.
 */
function ruleText({ level, locked }: NonNullable<Conversation['rule']>): string {
  const text = translate('Set for everyone by the channel: {level}', {
    level: level === 'all' ? translate('all new messages') : translate('only @mentions'),
  });
  return locked ? `${text} ${translate('(people can’t change it)')}` : text;
}
