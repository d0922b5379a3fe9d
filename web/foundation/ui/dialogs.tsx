import { X } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { inEnglish } from '#shared/words.ts';
import { classes } from '../look/classes.ts';
import { Button, IconButton } from './button.tsx';
import style from './dialogs.module.css';
import { Modal } from './modal.tsx';

type ConfirmDialogProps = {
  open: boolean;
  /** The question. */
  title: string;
  /** What is lost, and what can be undone. */
  text: ReactNode;
  /** The verb of the question. */
  confirmLabel: string;
  danger?: boolean;
  busy?: boolean;
  onConfirm: () => void;
  /** Another way to say yes. */
  other?: { label: string; onConfirm: () => void } | undefined;
  onCancel: () => void;
};

export function ConfirmDialog({
  open,
  title,
  text,
  confirmLabel,
  danger = false,
  busy = false,
  onConfirm,
  other,
  onCancel,
}: ConfirmDialogProps) {
  const titleId = useId();
  return (
    <Modal open={open} onDismiss={onCancel} labelledBy={titleId} className={style.confirm}>
      <h2 id={titleId}>{title}</h2>
      <div className={style.text}>{text}</div>
      <div className={style.actions}>
        <Button
          variant={danger ? 'danger-solid' : 'primary'}
          busy={busy}
          autoFocus={!danger}
          onClick={onConfirm}
        >
          {confirmLabel}
        </Button>
        {other && (
          <Button variant={danger ? 'danger' : 'secondary'} disabled={busy} onClick={other.onConfirm}>
            {other.label}
          </Button>
        )}
        <Button variant="secondary" autoFocus={danger} onClick={onCancel}>
          {inEnglish('Cancel')}
        </Button>
      </div>
    </Modal>
  );
}

type DrawerProps = {
  open: boolean;
  onClose: () => void;
  title: ReactNode;
  children: ReactNode;
  footer?: ReactNode;
  wide?: boolean;
  /** All of the window. */
  full?: boolean;
  /** What Escape does in place of closing. */
  onEscape?: () => void;
  /** Only a button in it closes it, for what would be lost. */
  firm?: boolean;
};

/** A sheet at the side of the page. */
export function Drawer({
  open,
  onClose,
  title,
  children,
  footer,
  wide = false,
  full = false,
  onEscape,
  firm = false,
}: DrawerProps) {
  const titleId = useId();
  return (
    <Modal
      open={open}
      onDismiss={firm ? () => {} : onClose}
      onEscape={onEscape}
      lightly
      labelledBy={titleId}
      className={classes(style.drawer, wide && style.wide, full && style.full)}
    >
      <div className={style.sheet}>
        <header>
          <h2 id={titleId}>{title}</h2>
          {!firm && <IconButton label={inEnglish('Close')} icon={<X />} onClick={onClose} />}
        </header>
        <div className={style.body}>{children}</div>
        {footer && <footer>{footer}</footer>}
      </div>
    </Modal>
  );
}
