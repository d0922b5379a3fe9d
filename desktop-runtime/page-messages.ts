/** What pages and the main process tell each other. */

/** What a page posts to the main process. */
export type Posted =
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'invoke'; id: number; channel: string; args: unknown[] }
  | { kind: 'preload-error'; message: string }
  | { kind: 'title'; title: string }
  | { kind: 'window-changed'; focused: boolean }
  | { kind: 'context-menu'; params: Partial<Electron.ContextMenuParams> }
  | { kind: 'open-outside'; address: string };
/** What a page asks and waits for. */
export type Call =
  | { kind: 'send-sync'; channel: string; args: unknown[] }
  | { kind: 'open-window'; address: string; name: string; features: string }
  | { kind: 'share-screen'; audio: boolean; video: boolean }
  | { kind: 'key' | 'shortcut'; input: Electron.Input };
/** What the main process tells a page. */
export type Received =
  | { kind: 'message'; channel: string; args: unknown[] }
  | { kind: 'answer'; id: number; value?: unknown; error?: string }
  | { kind: 'focus'; focused: boolean };
