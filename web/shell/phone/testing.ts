/** A made-up phone for unit tests: the same as that of browser tests, beneath Capacitor's own bridge. */
import androidBridge from '@capacitor/android/capacitor/src/main/assets/native-bridge.js?raw';
import iphoneBridge from '@capacitor/ios/Capacitor/Capacitor/assets/native-bridge.js?raw';
import {
  type MadeUpPhone,
  makePhone,
  type PhoneAnswers,
  type PhoneCall,
  type Platform,
  preparePage,
} from '../../../tests/support/made-up-phone.ts';

/** Comes before the modules that use it are imported. */
export function installPhone(platform: Platform, answers: PhoneAnswers = {}): MadeUpPhone {
  const phone = makePhone(platform, answers);
  const page = window as unknown as Record<string, unknown> & {
    Capacitor: { fromNative: (answer: object) => void };
  };
  for (const name of ['webkit', 'androidBridge', 'Capacitor']) delete page[name];
  page.toPhone = (call: PhoneCall) => phone.take(call);
  preparePage(platform, phone.headers);
  // oxlint-disable-next-line no-implied-eval, typescript/no-implied-eval -- as phones run it: as a script of the page
  new Function(platform === 'ios' ? iphoneBridge : androidBridge)();
  phone.connect((answer) => page.Capacitor.fromNative(answer));
  return phone;
}
