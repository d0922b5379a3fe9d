import { X } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import { liftAboveKeyboard } from '../sheets/lift-above-keyboard.ts';
import style from './call-sheet.module.css';

type CallSheetProps = {
  title: string;
  onClose: () => void;
  /** Stays where it is while the rest scrolls. What should have the focus first takes it. */
  top?: ReactNode;
  children: ReactNode;
  footer?: ReactNode;
  /** Tall from the start, for lists that grow and shrink while one searches. */
  full?: boolean;
};

/** A sheet at the foot of the window, as all choices in and around calls come. */
export function CallSheet({ title, onClose, top, children, footer, full = false }: CallSheetProps) {
  const titleId = useId();
  return (
    <Modal
      open
      onDismiss={onClose}
      lightly
      labelledBy={titleId}
      className={classes(style.sheet, full && style.full)}
    >
      <div ref={liftAboveKeyboard} className={style.parts}>
        <header>
          <h2 id={titleId}>{title}</h2>
          <IconButton label={translate('Close')} icon={<X />} onClick={onClose} />
        </header>
        {top && <div className={style.top}>{top}</div>}
        <div className={style.body}>{children}</div>
        {footer && <footer>{footer}</footer>}
      </div>
    </Modal>
  );
}
