/*
 * Gives the files screens their support toggle, keyed by file so none inherits another's state.
 */
import type { InFiles } from '#web/files/public/in-files.ts';
import { ShowToSupportButton } from './public/show-to-support-button.tsx';

export const inFiles: InFiles = {
  SupportShowToggle: ({ file }) => <ShowToSupportButton key={file.id} kind="file" itemId={file.id} />,
};
