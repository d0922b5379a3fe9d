import { ownCommands } from '../commands.ts';

/** Whether it is a command of the app itself, whose name no connected app can take. */
export const isOwnCommand = (name: string): boolean => ownCommands().some((command) => command.name === name);
