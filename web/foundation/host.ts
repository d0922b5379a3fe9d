/** Where the page runs: in a browser, in the desktop app or in the phone app. */
import type { PushPayload } from '#shared/records/live-events.ts';

/** What the desktop app offers its pages. */
export type DesktopBridge = {
  notify: (push: PushPayload) => void;
  setBadge: (count: number) => void;
};

/** What the phone app offers its pages. */
export type NativeHost = {
  openStream: (path: string) => PhoneStream;
};

/** A stream of server-sent events that reconnects by itself. */
export type PhoneStream = {
  onopen: (() => void) | null;
  onerror: (() => void) | null;
  addEventListener: (type: string, listener: (event: { data: string }) => void) => void;
  close: () => void;
};

export const varnoDesktop = (globalThis as { varnoDesktop?: DesktopBridge }).varnoDesktop ?? null;

export let nativeHost: NativeHost | null = null;

export function setNativeHost(host: NativeHost): void {
  nativeHost = host;
}
