/*
 * Asks whether to present a file or the whole screen, as two rows of an OptionsSheet.
 */
import { FileText, ScreenShare } from 'lucide-react';
import { translate } from '#web/foundation/words.ts';
import { type MoreOption, OptionsSheet } from './more-options-sheet.tsx';

type PresentChooserProps = { onFile: () => void; onScreen: () => void; onClose: () => void };

/** On phones that can show their own screen. */
export function PresentChooser({ onFile, onScreen, onClose }: PresentChooserProps) {
  const items: MoreOption[] = [
    { id: 'file', icon: <FileText />, label: translate('Present a file'), onPick: onFile },
    {
      id: 'screen',
      icon: <ScreenShare />,
      label: translate('Share my screen'),
      hint: translate('Everyone in the call sees your whole screen, also other apps'),
      onPick: onScreen,
    },
  ];
  // OptionsSheet calls onClose before onFile or onScreen, so neither of them has to close the
  // chooser.
  return <OptionsSheet title={translate('Present')} items={items} onClose={onClose} />;
}
