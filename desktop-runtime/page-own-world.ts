/** What pages find changed in their own world. It is sent to the browser as text, so it uses nothing from outside itself. */
import type { AskMain, Worlds } from './page-worlds.ts';

export function inPage({ unpack, emit, on }: Worlds, ask: AskMain, headless: boolean): void {
  const frozen = (value: unknown): unknown => {
    if (typeof value === 'object' && value !== null && !ArrayBuffer.isView(value)) {
      Object.values(value).forEach(frozen);
      Object.freeze(value);
    }
    return value;
  };
  on('expose', ({ name, api }: { name: string; api: unknown }) => {
    Object.defineProperty(window, name, { value: frozen(unpack(api)), enumerable: true });
  });
  on('preload-ready', () => emit('page-ready'));
  emit('page-ready');

  // A refused window gives the page null, which the browser alone cannot do for a window it has begun to open.
  const open = window.open.bind(window);
  window.open = (address = '', name = '_blank', features = '') => {
    const target = new URL(address || 'about:blank', document.baseURI).href;
    const allowed = ask.now({ kind: 'open-window', address: target, name, features });
    return allowed === false ? null : open(address, name, features);
  };

  const devices = navigator.mediaDevices;
  const share = devices.getDisplayMedia.bind(devices);
  devices.getDisplayMedia = async (options = {}) => {
    const { audio = false, video = true } = options;
    if (await ask.soon({ kind: 'share-screen', audio: Boolean(audio), video: Boolean(video) })) {
      const itself = { preferCurrentTab: true, selfBrowserSurface: 'include' };
      return share({ ...options, ...(headless && itself) });
    }
    throw new DOMException('Permission denied', 'NotAllowedError');
  };

  // A window that nobody sees would think itself in use.
  on('focus', (focused: boolean) => {
    document.hasFocus = () => focused;
    window.dispatchEvent(new FocusEvent(focused ? 'focus' : 'blur'));
  });
}
