/** The main process's side of the page bridge. */

export function openChannels(): void {}
