/*
 * Asks what a tag should do when the tagged person cannot see the ticket. The dialog carries
 * nothing out itself: the three choices, the button below them and a dismissal all end in
 * `onDecide`, and the caller acts on it. Its one piece of state is the checkbox, whose value goes
 * along with two of the answers and is replaced by false in the others.
 */
import { EyeOff } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import type { MentionAccess } from '#shared/records/chat.ts';
import type { MentionChoice } from '#shared/vocabulary/chat.ts';
import type { MentionPerson } from '#web/foundation/compose/mentions.ts';
import controls from '#web/foundation/look/controls.module.css';
import { Button, PlainButton } from '#web/foundation/ui/button.tsx';
import dialogs from '#web/foundation/ui/dialogs.module.css';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './mention-access.module.css';

type MentionAccessDialogProps = {
  person: MentionPerson;
  /**
   * Put into the sentences as it stands, so it has to be the text that people read and not an id.
   */
  mailbox: string;
  /**
   * Each flag switches one choice off and swaps its text for the reason. With `canGiveTicket`
   * false and `canGiveMailbox` true, the ticket button is disabled and names the role that is
   * needed, while the mailbox can still be given. Removing the tag depends on neither.
   */
  access: Pick<MentionAccess, 'canGiveTicket' | 'canGiveMailbox'>;
  /** Without a choice the person is tagged and sees nothing. */
  onDecide: (choice: MentionChoice | null, remember: boolean) => void;
};

/** What becomes of somebody who is tagged under a ticket that they cannot see. */
export function MentionAccessDialog({ person, mailbox, access, onDecide }: MentionAccessDialogProps) {
  const { name } = person;
  // Links the heading to the modal as its label; an id made per instance cannot clash with that of
  // another dialog on the page.
  const titleId = useId();
  // Starts unticked each time the dialog is mounted. It counts for removing the tag and for this
  // ticket only: whoever ticks it and then gives the full mailbox still causes
  // `onDecide('mailbox', false)`, and leaving without a choice sends `(null, false)`.
  const [remember, setRemember] = useState(false);
  return (
    <Modal open onDismiss={() => onDecide(null, false)} labelledBy={titleId} className={dialogs.confirm}>
      <h2 id={titleId} className={style.title}>
        <EyeOff />
        {translate('{name} can’t see this ticket', { name })}
      </h2>
      <p className={dialogs.text}>
        {translate('{name} doesn’t have access to the', { name })} <b>{mailbox}</b>{' '}
        {translate('mailbox, so they won’t see your message or be told about it.')}
      </p>
      <div className={style.choices}>
        <Choice
          title={translate('Remove tag')}
          text={translate('Send without tagging {name}.', { name })}
          onChoose={() => onDecide('untag', remember)}
        />
        <Choice
          title={translate('Let them see only this ticket')}
          text={
            access.canGiveTicket
              ? translate(
                  '{name} sees this ticket, its emails and this discussion, and is told. Not the rest of {mailbox}.',
                  { name, mailbox },
                )
              : translate('Letting someone into a ticket needs Staff or above.')
          }
          isOff={!access.canGiveTicket}
          onChoose={() => onDecide('ticket', remember)}
        />
        <Choice
          title={translate('Give full access to {mailbox}', { mailbox })}
          text={
            access.canGiveMailbox
              ? translate(
                  'Every ticket in {mailbox}, now and later. You can change it in Settings, Mailboxes.',
                  {
                    mailbox,
                  },
                )
              : translate(
                  'Only an Owner, or an Administrator who sees {mailbox}, can give someone all of it.',
                  {
                    mailbox,
                  },
                )
          }
          isOff={!access.canGiveMailbox}
          onChoose={() => onDecide('mailbox', false)}
        />
      </div>
      <label className={controls.choice}>
        <input type="checkbox" checked={remember} onChange={({ target }) => setRemember(target.checked)} />
        <span>
          {translate('Remember this for future tags of {name} in {mailbox}', { name, mailbox })}{' '}
          <small>{translate('(removing the tag or this ticket only; change it in Notifications)')}</small>
        </span>
      </label>
      <div className={dialogs.actions}>
        <Button variant="ghost" onClick={() => onDecide(null, false)}>
          {translate('Just tag them, don’t let them see')}
        </Button>
      </div>
    </Modal>
  );
}

type ChoiceProps = { title: string; text: ReactNode; isOff?: boolean; onChoose: () => void };

/**
 * The reason for a disabled choice stands in its own `text`, so a caller that sets `isOff` should
 * pass the explanation there too.
 */
const Choice = ({ title, text, isOff = false, onChoose }: ChoiceProps) => (
  <PlainButton disabled={isOff} onClick={onChoose}>
    <b>{title}</b>
    <small>{text}</small>
  </PlainButton>
);
