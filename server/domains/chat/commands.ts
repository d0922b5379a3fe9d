/*
 * Collects the commands offered after a slash and answers them to the person who asks. ownCommands
 * flattens the lists that the areas contribute; the route then adds what apps offer this member,
 * leaving out names that are taken.
 */
import { fromAreas } from '#server/core/areas.ts';
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import type { ChatCommand } from '#shared/records/chat.ts';
import { wordKey } from '#shared/words.ts';

/**
 * ownCommands recognizes this list by identity to put it last, so a copy of it contributed under
 * chatCommands would lose its place. A usageHint of null means that there is nothing to hint at
 * after the name.
 */
export const chatCommands: Domain['chatCommands'] = [
  { name: 'invite', description: wordKey('Add people to this channel'), usageHint: '@name' },
  {
    name: 'topic',
    description: wordKey('Change what this channel is for'),
    usageHint: wordKey('description'),
  },
  { name: 'mute', description: wordKey('Stop notifications here, except for mentions'), usageHint: null },
  { name: 'unmute', description: wordKey('Be notified about every new message here'), usageHint: null },
  { name: 'leave', description: wordKey('Leave this channel'), usageHint: null },
  { name: 'shrug', description: wordKey('Add ¯\\_(ツ)_/¯ to your message'), usageHint: wordKey('message') },
  { name: 'help', description: wordKey('See what you can type here'), usageHint: null },
];

/**
 * Those of the app itself: no connected one can take their names. Whoever types "/" sees the first eight, so those that make
 * something, such as a poll, come before those for the channel.
 */
export const ownCommands = (): ChatCommand[] =>
  fromAreas('chatCommands')
    .map(([, commands]) => commands)
    .toSorted((a, b) => Number(a === chatCommands) - Number(b === chatCommands))
    .flatMap((commands) => commands.map((command) => ({ ...command, app: null })));

export const commandRoutes = [
  route('GET', '/chat/commands', {}, ({ member }) => {
    const own = ownCommands();
    const names = new Set(own.map(({ name }) => name));
    const ofApps = fromAreas('appCommands').flatMap(([, commandsFor]) => commandsFor(member));
    // An app's command called "help" is left out here. Two apps that offer the same name both
    // stay, as names holds the app's own commands alone.
    return { data: [...own, ...ofApps.filter(({ name }) => !names.has(name))] };
  }),
];
