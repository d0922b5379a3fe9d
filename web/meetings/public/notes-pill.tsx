import { Bot } from 'lucide-react';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';

/** Opens the notes that Sibbo takes. */
export const SibboNotesPill = ({ onClick }: { onClick: () => void }) => (
  <Button variant="secondary" size="sm" icon={<Bot />} onClick={onClick}>
    {translate('Sibbo · notes')}
  </Button>
);
