import { useId } from 'react';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { AgentSheet } from './agent-sheet.tsx';
import type { SheetProps } from './sheet-frame.tsx';
import style from './sibbo-sheet.module.css';
import { SimpleSheet } from './simple-sheet.tsx';

/** Where one talks with Sibbo. On wide windows it stands beside the page, which stays in sight. */
export function SibboSheet(sheet: Omit<SheetProps, 'titleId'>) {
  const titleId = useId();
  const isPhone = usePhoneLayout();
  const Content = sheet.status.agent ? AgentSheet : SimpleSheet;
  return (
    <Modal
      open
      lightly
      beside={!isPhone}
      onDismiss={sheet.onClose}
      labelledBy={titleId}
      className={style.dialog}
    >
      <Content {...sheet} titleId={titleId} />
    </Modal>
  );
}
