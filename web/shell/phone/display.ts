/** A screen that is plugged into the phone, and the slides that it shows. */
import type { PhoneDisplay } from '#web/foundation/host/phone-display.ts';
import { pageAddress, removeFile, writeFile } from './kept/phone-folder.ts';
import { endOf, quietly, VarnoDisplay } from './native-plugins.ts';

/** The folder of the slides. */
export const STAGED = 'present';

/**
 * Makes any key fit for a file name: "a/b.1" becomes present/a_b_1.pdf, and an empty key
 * present/slides.pdf. At most 64 characters of the key remain.
 */
const fileFor = (key: string) => `${STAGED}/${key.replace(/[^\w-]/g, '_').slice(0, 64) || 'slides'}.pdf`;

export const phoneDisplay: PhoneDisplay = {
  // A phone that cannot tell counts as having no screen.
  status: () => VarnoDisplay.status().catch(() => ({ connected: false })),
  onChange: (listener) => endOf(VarnoDisplay.addListener('display', ({ connected }) => listener(connected))),
  keepAwake: (on) => void quietly(VarnoDisplay.keepAwake({ on })),
  // The address is given out only once the file is written.
  stageFile: async (bytes, key) => pageAddress(await writeFile(fileFor(key), new Blob([bytes]))),
  show: (slides) => VarnoDisplay.show(slides),
  post: (message) => void quietly(VarnoDisplay.post({ message })),
  hide: () => void quietly(VarnoDisplay.hide()),
  // Needs the key it was staged with, since the name is worked out anew.
  unstageFile: (key) => void removeFile(fileFor(key)),
};
