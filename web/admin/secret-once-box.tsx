import { type ReactNode, useId } from 'react';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './secret-once-box.module.css';

type SecretOnceBoxProps = { label: string; secret: string; children?: ReactNode };

/** A key or an address that the server gives once and never again. `children`: what it is for. */
export function SecretOnceBox({ label, secret, children }: SecretOnceBoxProps) {
  const id = useId();
  const toast = useToast();
  async function copy() {
    try {
      await navigator.clipboard.writeText(secret);
      toast(translate('Copied'));
    } catch {
      // Also where there is no clipboard: browsers offer it to encrypted pages alone.
      toast(translate('Select it and copy it by hand.'), 'error');
    }
  }
  return (
    <div role="group" aria-labelledby={id} className={style.box}>
      <b id={id}>{label}</b>
      <div className={style.line}>
        <code dir="ltr">{secret}</code>
        <Button variant="secondary" size="sm" onClick={() => void copy()}>
          {translate('Copy')}
        </Button>
      </div>
      <p className={text.small}>
        {translate('Shown only now. Halvo Varno does not keep it: copy it somewhere safe.')} {children}
      </p>
    </div>
  );
}
