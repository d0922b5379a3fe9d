import { fromAreas } from '#server/core/areas.ts';
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import type { ChatCommand } from '#shared/records/chat.ts';

export const chatCommands: Domain['chatCommands'] = [
  { name: 'invite', description: 'Add people to this channel', usageHint: '@name' },
  { name: 'topic', description: 'Change what this channel is for', usageHint: 'description' },
  { name: 'mute', description: 'Stop notifications here, except for mentions', usageHint: null },
  { name: 'unmute', description: 'Be notified about every new message here', usageHint: null },
  { name: 'leave', description: 'Leave this channel', usageHint: null },
  { name: 'shrug', description: 'Add ¯\\_(ツ)_/¯ to your message', usageHint: 'message' },
  { name: 'help', description: 'See what you can type here', usageHint: null },
];

export const commandRoutes = [
  route('GET', '/chat/commands', {}, () => ({
    data: fromAreas('chatCommands').flatMap(([, commands]) =>
      commands.map((command): ChatCommand => ({ ...command, app: null })),
    ),
  })),
];
