/**
 * What runs in a page before the page's own scripts, in the page's world and in the isolated one, where the preload
 * script lives; and what both tell the main process.
 */
import { inPage } from './page-own-world.ts';
import { runPreload } from './page-preload.ts';
import { watchPage } from './page-watcher.ts';
import { joinWorlds, makeAsk, makeTell } from './page-worlds.ts';
import { fromText, toText } from './structured-text.ts';

export const PRELOAD_WORLD = 'Electron Isolated Context';
/** The isolated world's way to the main process, and the main process's way back. */
export const POST = 'postToMainProcess';
export const RECEIVE = 'receiveFromMainProcess';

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
/** What the page's own world may ask: whatever its scripts could do by themselves in a browser. */
export const CALLS_OF_PAGES: Call['kind'][] = ['open-window', 'share-screen'];
export type Received =
  | { kind: 'message'; channel: string; args: unknown[] }
  | { kind: 'answer'; id: number; value?: unknown; error?: string }
  | { kind: 'focus'; focused: boolean };

export type PageSetup = {
  /** Names the messages between the page's two worlds. */
  secret: string;
  /** What each world shows to be heard when it asks. The page's own scripts could get hold of theirs. */
  keys: { page: string; preload: string };
  callPath: string;
  platform: NodeJS.Platform;
  /** Without a display the page itself is all that it can share. */
  headless: boolean;
  /** Whether the main process wants to hear of every key, or only of those that can be a shortcut. */
  allKeys: boolean;
  preload: string | undefined;
};

export function pageScripts(setup: PageSetup): { page: string; preload: string } {
  const { secret, keys, callPath, platform, headless, allKeys, preload = '' } = setup;
  const text = JSON.stringify;
  // Neither in frames nor in the empty pages that windows begin with.
  const start = `if (window === top && location.protocol !== 'about:' && location.pathname !== ${text(callPath)})`;
  const ask = (key: string) => `(${makeAsk})(${text(key)}, ${text(callPath)}, ${toText}, ${fromText})`;
  const worlds = (here: string) => `(${joinWorlds})(${text(secret)}, ${text(here)})`;
  const known = text({ receive: RECEIVE, platform });
  const script = `function (require, process, module, exports) { ${preload}\n}`;
  return {
    page: `${start} (${inPage})(${worlds('page')}, ${ask(keys.page)}, ${headless});`,
    preload: `${start} ((ask, tell, script) => {
      (${watchPage})(ask, tell, ${headless}, ${allKeys});
      (${runPreload})(${worlds('preload')}, ask, tell, ${fromText}, ${known}, script);
    })(${ask(keys.preload)}, (${makeTell})(${text(POST)}, ${toText}), ${script});`,
  };
}
