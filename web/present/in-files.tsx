/** What presentations give to files. The button is small, and would move what stands beside it if it came later. */
import type { InFiles } from '#web/files/public/in-files.ts';
import { PresentButton } from './present-button.tsx';

export const inFiles: InFiles = { PresentButton };
