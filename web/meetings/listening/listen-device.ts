/*
 * Works out what kind of device this is and whether it can capture the sound itself, for the
 * request that adds Sibbo.
 */
import type { AddSibboRequest } from '#shared/rules/meetings.ts';
import { nativeHost, varnoDesktop } from '#web/foundation/host.ts';

const hasSound = () =>
  'AudioContext' in globalThis &&
  'MediaStream' in globalThis &&
  'createMediaStreamSource' in AudioContext.prototype;

function deviceKind(): NonNullable<AddSibboRequest['device']> {
  if (nativeHost) return nativeHost.platform === 'ios' ? 'iphone' : 'android';
  if (varnoDesktop) return 'computer';
  return /iPhone|iPad|iPod|Android|Mobi/i.test(navigator.userAgent) ? 'phone_browser' : 'computer';
}

/** Whether this device can listen for Sibbo. Where it cannot, the server does. */
export function listenDevice(): AddSibboRequest {
  const device = deviceKind();
  // An iPhone in a browser is a 'phone_browser' and may listen; the native iOS host is ruled out
  // even with sound support.
  const canListen = hasSound() && device !== 'iphone' && nativeHost?.calls?.nativeAudio !== true;
  return { canListen, device };
}
