import { type ReactNode, useId } from 'react';
import { translate } from '../words.ts';
import { useAskToLeave } from './ask-to-leave.tsx';
import { Button } from './button.tsx';
import { Drawer } from './dialogs.tsx';
import style from './form-sheet.module.css';
import { ErrorNotice } from './notice.tsx';

type FormSheetProps = {
  title: ReactNode;
  wide?: boolean;
  /** What its button says. */
  verb: string;
  danger?: boolean;
  /** Whether there is enough to send. */
  isWhole?: boolean;
  /** What sends it, as `useMutation` gives it. */
  sending: { mutate: () => void; isPending: boolean; error: unknown };
  /** What leaving would lose, in a sentence; missing while nothing was changed. */
  lost?: string | false;
  /** The device keeps it, so it is there again when only the page has gone. */
  isKept?: boolean;
  onClose: () => void;
  children: ReactNode;
  /** What stands below the form and has its own buttons. */
  after?: ReactNode;
};

/** A sheet in which people fill in something and send it. A click beside it asks before anything is lost. */
export function FormSheet({
  title,
  wide = false,
  verb,
  danger = false,
  isWhole = true,
  sending: { mutate, isPending, error },
  lost = false,
  isKept = false,
  onClose,
  children,
  after,
}: FormSheetProps) {
  const formId = useId();
  const { close, question } = useAskToLeave({
    isChanged: lost !== false,
    text: lost || '',
    onLeave: onClose,
    isKept,
  });
  // Nobody could tell what became of it.
  const leave = isPending ? () => {} : close;
  return (
    <Drawer
      open
      wide={wide}
      title={title}
      onClose={leave}
      footer={
        <>
          <Button
            type="submit"
            form={formId}
            variant={danger ? 'danger-solid' : 'primary'}
            busy={isPending}
            disabled={!isWhole}
          >
            {verb}
          </Button>
          <Button variant="secondary" disabled={isPending} onClick={leave}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        className={style.form}
        // What somebody wrote now would go with the sheet.
        inert={isPending}
        noValidate
        onSubmit={(event) => {
          event.preventDefault();
          if (isWhole && !isPending) mutate();
        }}
      >
        <ErrorNotice error={error} />
        {children}
      </form>
      {after}
      {question}
    </Drawer>
  );
}
