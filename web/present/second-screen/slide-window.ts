/** The window that shows the slides on a TV or a projector: where it opens, and at which address. */
import { presentationPaths } from '#shared/vocabulary/presentations.ts';

/** A screen beside the one that this window is on, as far as browsers tell. */
export type OtherScreen = Pick<Screen, 'availWidth' | 'availHeight'> & {
  availLeft: number;
  availTop: number;
  isPrimary: boolean;
  isExtended?: boolean;
};
type ScreenDetails = { currentScreen: OtherScreen; screens: readonly OtherScreen[] };
type ScreenWindow = {
  getScreenDetails?: () => Promise<ScreenDetails>;
  screen: Screen & { isExtended?: boolean };
};

const page: ScreenWindow = window;

/** Whether this browser can tell which screens there are. */
export const knowsScreens = (): boolean => page.getScreenDetails !== undefined;

/** The largest one on which nobody works; null when there is none, or nobody tells. It may ask the person. */
export async function findTv(): Promise<OtherScreen | null> {
  const details = await page.getScreenDetails?.().catch(() => null);
  return details ? tvAmong(details) : null;
}

export function tvAmong({ currentScreen, screens }: ScreenDetails): OtherScreen | null {
  const others = screens.filter((screen) => screen !== currentScreen);
  const extended = others.filter(({ isExtended, isPrimary }) => isExtended || !isPrimary);
  const area = ({ availWidth, availHeight }: OtherScreen) => availWidth * availHeight;
  const [largest = null] = (extended.length > 0 ? extended : others).toSorted((a, b) => area(b) - area(a));
  return largest;
}

/** The TV shows what this screen does, or there is none. */
export const isMirrored = (): boolean => page.screen.isExtended === false;

/** Without a screen it opens beside this window, to be dragged there. Answers whether the browser let it. */
export function openSlideWindow(key: string, fileId: string, tv: OtherScreen | null): boolean {
  const query = new URLSearchParams({ file: fileId, fs: '1', ...(!tv && { drag: '1' }) });
  const address = `${presentationPaths.slideWindow.replace(':key', encodeURIComponent(key))}?${query}`;
  const place = tv
    ? `left=${tv.availLeft},top=${tv.availTop},width=${tv.availWidth},height=${tv.availHeight}`
    : 'width=1280,height=720';
  return window.open(address, 'varno-slides', `popup=yes,${place}`) !== null;
}
