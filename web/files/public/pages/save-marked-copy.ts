import { flushSync } from 'react-dom';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { useTargetComposer } from '../../composer-slot.ts';
import { saveBlob } from '../save-blob.ts';

/** Takes a copy that somebody drew on where it belongs: into the message being written, or out of the app. */
export function useSaveMarkedCopy(): (copy: File, after?: () => void) => Promise<void> {
  const target = useTargetComposer();
  const toast = useToast();
  return async (copy, after = () => {}) => {
    const composer = target();
    if (composer?.add([copy])) {
      // What is closed then gives the focus back to where it came from, and only after that the composer takes it.
      flushSync(after);
      composer.focus();
      toast(translate('The marked-up copy is in your message. Add a note and send.'));
    } else await saveBlob(copy, copy.name);
  };
}
