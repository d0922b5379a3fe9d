/*
 * Draws the cards of the store in one corner of the screen and counts those for which there is no
 * place. The entries pass through two steps: a narrow window first drops the ones nobody writes
 * in, then `shownEntries` picks which of the rest are drawn. Closing goes through the actions, not
 * straight to the store.
 */
import type { PopupPrefs } from '#shared/records/popups.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { keepAboveBoxes } from './above-boxes.ts';
import type { PopupActions } from './popup-actions.ts';
import { type PopupAvatar, PopupCardView } from './popup-card-view.tsx';
import style from './popup-cards.module.css';
import { popupStore, shownEntries, usePopupEntries } from './popup-store.ts';

type Props = {
  prefs: PopupPrefs;
  actions: PopupActions;
  avatar?: PopupAvatar;
  /** There is no room for any but those in which somebody writes. */
  isNarrow?: boolean;
};

/** The newest card is always nearest to its corner of the screen. */
export function PopupStack({ prefs, actions, avatar, isNarrow = false }: Props) {
  const all = usePopupEntries();
  const entries = isNarrow ? all.filter(({ isHeld }) => isHeld) : all;
  const shown = shownEntries(entries);
  // Counted after the narrow filter: of five cards in a wide window three are drawn and this is 2.
  const more = entries.length - shown.length;
  const clear = () => {
    // Goes through the whole store rather than `shown`, so the cards behind “+2 more” are closed
    // too.
    for (const { card, isHeld } of popupStore.list()) if (!isHeld) actions.close(card);
  };
  // A wide window keeps its empty section, because screen readers announce what is added to a live
  // region that is already there.
  if (isNarrow && entries.length === 0) return null;
  return (
    <section
      ref={entries.length > 0 && prefs.corner.startsWith('bottom') ? keepAboveBoxes : undefined}
      aria-label={translate('Notifications')}
      aria-live="polite"
      className={classes(style.stack, ...prefs.corner.split('-').map((side) => style[side]))}
    >
      {shown.map((entry) => (
        <PopupCardView key={entry.card.notificationId} {...{ entry, prefs, actions, avatar }} />
      ))}
      {more > 0 && (
        <div className={style.more}>
          {translate('+{n} more', { n: more })}
          <Button size="sm" variant="secondary" onClick={clear}>
            {translate('Clear all')}
          </Button>
        </div>
      )}
    </section>
  );
}
