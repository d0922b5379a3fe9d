/*
 * Checks which addresses one phone number with an extension turns into, for the device itself and
 * for business phone apps.
 */
import { expect, test } from 'vitest';
import { appLaunchAddresses, callingApps, phoneActions } from './calling-apps.ts';

/**
 * What follows the comma is the extension; `telNumber` cuts it off for everything but the device's
 * own `tel:` address.
 */
const tel = 'tel:+14155552671,12';

test('a device calls and texts by itself or through WhatsApp', () => {
  expect(phoneActions('call', tel).map(({ href }) => href)).toEqual([tel, 'https://wa.me/14155552671']);
  expect(phoneActions('text', tel).map(({ href }) => href)).toEqual([
    'sms:+14155552671',
    'https://wa.me/14155552671',
  ]);
});

test('an app is asked for the number first, then to open at all', () => {
  expect(callingApps('text').map(({ id }) => id)).toEqual(['telus', 'ringcentral', 'quo', 'zoom']);
  expect(appLaunchAddresses('text', 'ringcentral', tel)).toEqual([
    'rcmobile://sms?number=%2B14155552671',
    'rcapp://r/sms?type=new&number=%2B14155552671',
    'rcmobile://',
    'rcapp://',
  ]);
  expect(appLaunchAddresses('call', 'zoom', tel)[0]).toBe('zoomphonecall://+14155552671');
  // An app without `text` and an unknown id both give an empty list, not the bare schemes.
  expect(appLaunchAddresses('text', 'teams', tel)).toEqual([]);
  expect(appLaunchAddresses('call', 'none', tel)).toEqual([]);
});
