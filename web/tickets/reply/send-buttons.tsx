/*
 * Draws the buttons that send a reply: in the customer's language, with the ticket marked done,
 * plainly, or at a later time. The plain one submits the surrounding form, while the others call
 * back or start the translation. `canSend` disables them all alike, and `sending` decides which
 * one looks busy.
 */
import { Clock, Languages } from 'lucide-react';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { useSmallTouchScreen } from '#web/foundation/compose/small-touch-screen.ts';
import { useLongPressSchedule } from '#web/foundation/compose/use-long-press-schedule.ts';
import controls from '#web/foundation/look/controls.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { languageName, translate } from '#web/foundation/words.ts';
import style from './reply-form.module.css';
import type { useReplyInLanguage } from './reply-in-language.tsx';
import type { Sending } from './use-sending.ts';

type SendButtonsProps = {
  isEmail: boolean;
  canSend: boolean;
  /** Missing where there is no choice of a language. */
  inLanguage?: Pick<ReturnType<typeof useReplyInLanguage>, 'language' | 'translating'>;
  /** What is on its way to the server. */
  sending: Sending | undefined;
  onSendDone: () => void;
  /** Asks for a later time. */
  onLater: () => void;
};

/** The first of the two submits the form around them. */
export function SendButtons({
  isEmail,
  canSend,
  inLanguage,
  sending,
  onSendDone,
  onLater,
}: SendButtonsProps) {
  // Without `inLanguage` both are undefined, and `language` may also be null. Either way the
  // translate button is left out.
  const { language, translating } = inLanguage ?? {};
  const isPhone = useSmallTouchScreen();
  // Armed only for an e-mail that can go now, so holding the button can't schedule anything else.
  const longPress = useLongPressSchedule(isEmail && canSend, onLater);
  // A send with a `sendAt` is a scheduled one and makes neither button busy. With `then` at 'done'
  // and no `sendAt`, only 'Send and mark done' does.
  const isSending = (then: Sending['then']) => sending?.then === then && sending.sendAt === undefined;
  // Kept apart because it stands alone or is paired with the clock. For e-mail the long press
  // props take the place of `keepFocusProps`. On a small touch screen the clock is missing, so the
  // long press is the way to `onLater` there.
  const send = (
    <Button
      type="submit"
      size="sm"
      disabled={!canSend}
      busy={isSending('waiting')}
      {...(isEmail ? longPress : keepFocusProps)}
    >
      {isEmail ? translate('Send email') : translate('Send')}
    </Button>
  );
  return (
    <span className={style.send}>
      {language && translating && (
        <Button
          {...keepFocusProps}
          variant="ghost"
          size="sm"
          icon={<Languages />}
          disabled={!canSend}
          busy={translating.isPending}
          onClick={() => translating.mutate(language)}
        >
          {translate('Reply in {language}', { language: languageName(language) })}
        </Button>
      )}
      <Button
        {...keepFocusProps}
        variant="secondary"
        size="sm"
        disabled={!canSend}
        busy={isSending('done')}
        onClick={onSendDone}
      >
        {translate('Send and mark done')}
      </Button>
      {isEmail && !isPhone ? (
        <span className={controls.pair}>
          {send}
          <Button
            {...keepFocusProps}
            size="sm"
            aria-label={translate('Schedule email')}
            title={translate('Send later')}
            icon={<Clock />}
            disabled={!canSend}
            onClick={onLater}
          />
        </span>
      ) : (
        send
      )}
    </span>
  );
}
