/**
 * What runs in a page before the page's own scripts, in the page's world and in the isolated one, where the preload
 * script lives.
 */
import type { Call } from './page-messages.ts';
import { inPage } from './page-own-world.ts';
import { runPreload } from './page-preload.ts';
import { watchPage } from './page-watcher.ts';
import { joinWorlds, makeAsk, makeTell } from './page-worlds.ts';
import { fromText, toText } from './structured-text.ts';

export const PRELOAD_WORLD = 'Electron Isolated Context';
/** The isolated world's way to the main process, and the main process's way back. */
export const POST = 'postToMainProcess';
export const RECEIVE = 'receiveFromMainProcess';

/** What the page's own world may ask: whatever its scripts could do by themselves in a browser. */
export const CALLS_OF_PAGES: Call['kind'][] = ['open-window', 'share-screen'];

type PageSetup = {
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
