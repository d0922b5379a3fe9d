/** What the CRM gives to files. Small and there at once, or rows would grow after they were shown. */
import type { InFiles } from '#web/files/public/in-files.ts';
import { CrmFileChip, CrmMediaList, FileAllInCrmButton } from './filing/file-controls.tsx';

export const inFiles: InFiles = { CrmFileChip, CrmMediaList, FileAllInCrmButton };
