import { useEffect } from 'react';
import { formatNumber } from '../format.ts';
import { useToast } from '../ui/toasts.tsx';
import { translate } from '../words.ts';

/** Browsers cut what is pasted to what a text box takes, and do not say so. */
export function useTellCutPaste(): void {
  const toast = useToast();
  useEffect(() => {
    const look = ({ target, clipboardData, defaultPrevented }: ClipboardEvent) => {
      if (defaultPrevented || !(target instanceof HTMLTextAreaElement)) return;
      const { value, maxLength, selectionStart, selectionEnd, readOnly } = target;
      // In a text box a new line is one character, whatever system it comes from.
      const pasted = clipboardData?.getData('text/plain').replaceAll('\r\n', '\n') ?? '';
      const length = value.length - (selectionEnd - selectionStart) + pasted.length;
      if (readOnly || maxLength < 0 || length <= maxLength) return;
      toast(
        translate('At most {n} characters fit in here. The end of what you pasted was left out.', {
          n: formatNumber(maxLength),
        }),
        'error',
      );
    };
    document.addEventListener('paste', look);
    return () => document.removeEventListener('paste', look);
  }, [toast]);
}
