/*
 * Draws the Send button and, where there is room for it, a clock for sending later. The caller
 * decides whether either may be used; these buttons only show it and explain it in their titles.
 * Send is a submit button, so the form around it does the sending, while a later time is asked for
 * through `onLater`.
 */
import { ArrowUp, Clock } from 'lucide-react';
import { MAX_MESSAGE_FILES, MAX_MESSAGE_LINKS } from '#shared/vocabulary/files.ts';
import type { Uploads } from '#web/files/public/sending/uploads.ts';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { useLongPressSchedule } from '#web/foundation/compose/use-long-press-schedule.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './chat-composer.module.css';

type SendButtonsProps = {
  uploads: Uploads;
  canSend: boolean;
  canSchedule: boolean;
  /** On phones a long press on Send takes its place. */
  hasClock: boolean;
  /** Asks for a later time. */
  onLater: () => void;
};

export function SendButtons({ uploads, canSend, canSchedule, hasClock, onLater }: SendButtonsProps) {
  // Scheduling by long press obeys the same `canSchedule` as the clock, so hiding the clock does
  // not lift the condition.
  const longPress = useLongPressSchedule(canSchedule, onLater);
  return (
    <>
      {hasClock && (
        <IconButton
          {...keepFocusProps}
          size="sm"
          label={translate('Schedule message')}
          title={whyNotLater(uploads) ?? translate('Schedule message')}
          icon={<Clock />}
          disabled={!canSchedule}
          onClick={onLater}
        />
      )}
      <IconButton
        {...longPress}
        type="submit"
        size="sm"
        label={translate('Send')}
        title={
          uploads.failed
            ? translate('Remove the file that didn’t upload, or try it again, before you send.')
            : translate('Send')
        }
        icon={<ArrowUp />}
        disabled={!canSend}
        className={style.send}
      />
    </>
  );
}

/** What is attached has to be there, and to fit into one message. */
export function whyNotLater({ busy, items }: Pick<Uploads, 'busy' | 'items'>): string | undefined {
  // Comes before the counts: while uploads run, the wait is the reason given, even if there are
  // too many items as well.
  if (busy) return translate('Waiting for uploads…');
  const links = items.filter(({ kind }) => kind === 'link').length;
  // Links count towards both limits, and theirs is named first when it is exceeded. If the limits
  // were 10 files and 5 links, 6 links among 8 items would name 5, and 11 items with 2 links would
  // name 10.
  const most = links > MAX_MESSAGE_LINKS ? MAX_MESSAGE_LINKS : MAX_MESSAGE_FILES;
  return items.length > MAX_MESSAGE_FILES || links > MAX_MESSAGE_LINKS
    ? translate('Send later takes up to {n} files. Remove some, or send them now.', { n: most })
    : undefined;
}
