/*
 * Shows the first view of the sheet: links for the phone's own actions, a way to the person's own
 * apps where the host has it, and copying the number. Links are followed by the browser itself, so
 * the click handler only stores the choice and closes the sheet. Opening the apps and copying are
 * left to the parent through its callbacks.
 */
import { Building2, Copy, type LucideIcon, MessageCircle, MessageSquare, Phone } from 'lucide-react';
import { type ContactKind, type PhoneAction, phoneActions } from '#web/foundation/contact/calling-apps.ts';
import { setPreferredApp } from '#web/foundation/contact/choices.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { AlwaysBox, type ForGood } from './always-box.tsx';
import style from './call-text-sheet.module.css';
import { ACTION_WORDS } from './calling-words.ts';

type WaysToReachProps = ForGood & {
  kind: ContactKind;
  tel: string;
  onClose: () => void;
  /** Only inside the phone app, which knows the apps beside it. */
  onOwnApps: (() => void) | undefined;
  /**
   * The parent also closes the sheet after copying, so the button here does not call `onClose`.
   */
  onCopy: () => Promise<void>;
};

/**
 * Complete by type: an action id without an icon does not compile.
 */
const ICONS: Record<PhoneAction['id'], LucideIcon> = {
  phone: Phone,
  sms: MessageSquare,
  whatsapp: MessageCircle,
};

export function WaysToReach({ kind, tel, onClose, onOwnApps, onCopy, ...forGood }: WaysToReachProps) {
  // The tick is read here and still passed on whole to `AlwaysBox`, which is why it is not taken
  // out among the parameters.
  const { words, isForGood } = forGood;
  return (
    <>
      <div className={style.ways}>
        {phoneActions(kind, tel).map(({ id, href, outside }) => {
          // A capital letter is needed, as JSX would take a lower-case name for an HTML element.
          const Icon = ICONS[id];
          return (
            <a
              key={id}
              href={href}
              {...(outside && { target: '_blank', rel: 'noopener noreferrer' })}
              className={classes(panel.row, style.way)}
              onClick={() => {
                // Stored in the click, before the link leads away. With the box ticked, a click on
                // “whatsapp” for a text stores `{ kind: 'whatsapp' }` for texts and leaves calls
                // as they were. Copying stores nothing, ticked or not.
                if (isForGood) setPreferredApp(kind, { kind: id });
                // The link opens first.
                setTimeout(onClose);
              }}
            >
              <Icon />
              <Words name={translate(ACTION_WORDS[id].name)} note={translate(ACTION_WORDS[id].note)} />
            </a>
          );
        })}
        {onOwnApps && (
          <button type="button" className={classes(panel.row, style.way)} onClick={onOwnApps}>
            <Building2 />
            <Words name={translate('Your own app')} note={translate(words.ownAppNote)} />
          </button>
        )}
        <button type="button" className={classes(panel.row, style.way)} onClick={() => void onCopy()}>
          <Copy />
          <Words name={translate('Copy number')} note={translate(words.copyNote)} />
        </button>
      </div>
      <AlwaysBox {...forGood} />
      <Button variant="secondary" block onClick={onClose}>
        {translate('Cancel')}
      </Button>
    </>
  );
}

const Words = ({ name, note }: { name: string; note: string }) => (
  <span className={panel.text}>
    <b>{name}</b>
    <small>{note}</small>
  </span>
);
