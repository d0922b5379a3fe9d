/** What the person chose on this device for phone numbers and addresses in texts. */

import { keepOnDevice, readFromDevice } from '../device/device-storage.ts';
import { keptRecord } from '../device/kept-json.ts';
import { createStore, useStore } from '../store.ts';
import type { ContactKind } from './calling-apps.ts';

/** How to call, or to text, without being asked again. */
export type PreferredApp =
  /** The device's own app for calls. */
  | { kind: 'phone' }
  /** The device's own app for texts. */
  | { kind: 'sms' }
  | { kind: 'whatsapp' }
  /** A business phone app. */
  | { kind: 'app'; id: string; name: string };

const preferredApps = {
  call: createStore(storedApp('call')),
  text: createStore(storedApp('text')),
};

export const getPreferredApp = (kind: ContactKind): PreferredApp | null => preferredApps[kind].get();
export const usePreferredApp = (kind: ContactKind): PreferredApp | null => useStore(preferredApps[kind]);

/** Null asks again each time. */
export function setPreferredApp(kind: ContactKind, app: PreferredApp | null): void {
  keepOnDevice(`varno.${kind}-default`, app && JSON.stringify(app));
  preferredApps[kind].set(app);
}

function storedApp(kind: ContactKind): PreferredApp | null {
  const app = keptRecord<Record<'kind' | 'id' | 'name', unknown>>(readFromDevice(`varno.${kind}-default`));
  const isOwnApp = app.kind === 'app' && typeof app.id === 'string' && typeof app.name === 'string';
  const isStandard = app.kind === 'whatsapp' || app.kind === (kind === 'call' ? 'phone' : 'sms');
  return isOwnApp || isStandard ? (app as PreferredApp) : null;
}

const BUTTONS_KEY = 'varno.contact-buttons';
const contactButtons = createStore(readFromDevice(BUTTONS_KEY) !== 'off');

/** Whether small buttons follow phone numbers and addresses in texts. */
export const useContactButtons = (): boolean => useStore(contactButtons);

export function setContactButtons(on: boolean): void {
  keepOnDevice(BUTTONS_KEY, on ? null : 'off');
  contactButtons.set(on);
}
