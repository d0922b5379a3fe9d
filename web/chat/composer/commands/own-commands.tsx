/*
 * Defines the commands that chat brings along, each with an icon, an optional test of where it is
 * usable, and a `run`. A `run` does its work through the channel queries and returns what the
 * caller should show: a toast, a note, an undo or a path to go to. Errors are not caught here, so
 * a rejected request reaches whoever called `run`. Finding the people for an invitation is a pure
 * function of the text, the candidates and those picked.
 */
import { Bell, BellOff, CircleHelp, LogOut, PenLine, Smile, UserPlus } from 'lucide-react';
import type { ChatCommand } from '#shared/records/chat.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import type { NotifyLevel } from '#shared/vocabulary/chat.ts';
import { taggedIn } from '#shared/vocabulary/chat-messages.ts';
import { translate, withCommas } from '#web/foundation/words.ts';
import { addMembers, changeChannel, leaveChannel, setNotifyLevel } from '../../channels/queries.ts';
import type { Command, CommandInput } from '../../public/in-chat.ts';
import { commandWords } from '../queries.ts';

const SHRUG = '¯\\_(ツ)_/¯';

/**
 * Builds a `run` for one level. `told` is a function so that its words are translated when the
 * command runs, not when this module loads.
 */
const notify =
  (level: NotifyLevel, told: () => string) =>
  async ({ conversation: { id } }: CommandInput) => {
    await setNotifyLevel(id, level);
    return { toast: told() };
  };

/** Those of team chat itself, by their names. */
export const ownCommands: Readonly<Record<string, Command>> = {
  invite: {
    icon: <UserPlus />,
    isUsable: ({ conversation: { kind, can } }) => kind === 'channel' && can.addMembers,
    run: invite,
  },
  topic: {
    icon: <PenLine />,
    isUsable: ({ conversation: { kind, can } }) => kind === 'channel' && can.manage,
    run: async ({ conversation: { id, description }, text }) => {
      // Without words the description becomes null, which removes it.
      await changeChannel(id, { description: text || null });
      return {
        toast: text ? translate('Channel description changed') : translate('Channel description removed'),
        // Enter right after the name removes what a colleague may have written.
        undo: description ? () => changeChannel(id, { description }) : undefined,
      };
    },
  },
  mute: {
    icon: <BellOff />,
    isShort: true,
    run: notify('muted', () => translate('Muted. You still hear about mentions.')),
  },
  unmute: {
    icon: <Bell />,
    isShort: true,
    run: notify('all', () => translate('You will be notified about every new message here.')),
  },
  leave: {
    icon: <LogOut className="icon-flip" />,
    isUsable: ({ conversation: { kind, joined } }) => kind === 'channel' && joined,
    isShort: true,
    run: async ({ conversation: { id, title } }) => {
      await leaveChannel(id);
      return { toast: translate('You left #{title}', { title }), leadsTo: '/app/chat' };
    },
  },
  shrug: { icon: <Smile />, run: ({ text, say }) => say(text ? `${text} ${SHRUG}` : SHRUG) },
  help: {
    icon: <CircleHelp />,
    isShort: true,
    // `commands` comes from the caller, so the help lists what it was given and not the whole of
    // `ownCommands`.
    run: ({ commands }) => ({
      note: (
        <ul>
          {commands.map((command) => (
            <CommandHelp key={command.name} {...command} />
          ))}
        </ul>
      ),
    }),
  },
};

async function invite({ conversation: { id, title, members }, text, people, tagged }: CommandInput) {
  const added = peopleNamedIn(text, people, tagged);
  if (added.length === 0) {
    // The example prefers somebody who is not in the channel yet. If all are in, it takes the
    // first person, and with no people at all the name stays empty.
    const isIn = new Set(members.map(({ membershipId }) => membershipId));
    const example = people.find(({ membershipId }) => !isIn.has(membershipId)) ?? people[0];
    return { note: translate('Name who to add: /invite @{name}', { name: example?.name ?? '' }) };
  }
  await addMembers(
    id,
    added.map(({ membershipId }) => membershipId),
    'from_now',
  );
  return {
    toast: translate('{names} added to #{title}', {
      names: withCommas(added.map(({ name }) => name)),
      title,
    }),
  };
}

/** By "@" and a name, or by a name of one word. Of several people with one name only who was picked counts. */
export function peopleNamedIn(
  text: string,
  people: readonly NamedPerson[],
  picked: readonly NamedPerson[],
): NamedPerson[] {
  // These same objects go into `taggedIn` and are looked up by identity in `tagged` below, so they
  // must not be copied in between.
  const lower = people.map((person) => ({ person, name: person.name.toLowerCase() }));
  const typed = text.toLowerCase();
  const words = new Set(typed.split(/[\s,]+/));
  const tagged = new Set(taggedIn(typed, lower));
  const named = lower.filter((one) => tagged.has(one) || words.has(one.name));
  return named
    .filter(
      ({ person, name }) =>
        named.filter((other) => other.name === name).length === 1 ||
        picked.some(({ membershipId }) => membershipId === person.membershipId),
    )
    .map(({ person }) => person);
}

function CommandHelp(command: ChatCommand) {
  const { name, app } = command;
  const { description, usageHint } = commandWords(command);
  return (
    <li>
      <b dir="ltr">/{name}</b>
      {usageHint && ` ${usageHint}`}: {description}
      {app && ` (${app.name})`}
    </li>
  );
}
