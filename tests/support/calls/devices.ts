import { launchOptions } from '../chromium.ts';

/** A camera and a microphone that every page may use. */
export const withDevices = {
  launchOptions: {
    ...launchOptions,
    args: [...launchOptions.args, '--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  },
};
