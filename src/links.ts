/** Links of the app's own scheme, which the system or a second start of the app hands over. */
import { takeAuthLink } from './auth.ts';
import { LINK_SCHEME } from './settings.ts';
import { open, show } from './windows/main-window.ts';

/** The link among a process's arguments. */
export function linkIn(args: readonly string[]): string | undefined {
  return args.find((arg) => arg.startsWith(`${LINK_SCHEME}://`));
}

export function takeLink(link: string | undefined): void {
  if (!link) return;
  if (takeAuthLink(link)) show();
  else if (URL.canParse(link)) {
    const path = pathToOpen(new URL(link));
    if (path) open(path);
    else show();
  }
}

/** The path of the app that a link names, if it may: anyone can make such a link. */
export function pathToOpen({ protocol, host, pathname, search }: URL): string | undefined {
  const allowed = protocol === `${LINK_SCHEME}:` && host === 'open' && /^\/app(\/[\w/-]*)?$/.test(pathname);
  return allowed ? pathname + search : undefined;
}
