/*
 * Gives the presenter two ways to let others download the marked-up slides. The switch changes
 * `copyAllowed` in the session's state and can be used without a room; the button sends a message
 * to whoever is in the room now, and so needs a joined one.
 */
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { useStorePart } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Switch } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import type { PresenterSession } from '../presenting/presenter-session.ts';
import style from './audience.module.css';
import { roomIsBusy, useRoom } from './use-room.ts';

/** Whether the others may take the slides along, with what was drawn on them. */
export function MarkedSlidesBox({ session }: { session: PresenterSession }) {
  // Anything but true, an unset value too, counts as not allowed, so the switch gets a plain
  // boolean.
  const isAllowed = useStorePart(session.store, ({ state }) => state.copyAllowed === true);
  const { isJoined, isLost } = useRoom(session);
  // The button's title says what it does while joined, and otherwise why it is disabled.
  return (
    <section aria-label={translate('Marked-up slides')} className={style.box}>
      <h3>{translate('Marked-up slides')}</h3>
      <label className={classes(controls.choice, style.switch)}>
        <Switch checked={isAllowed} onChange={({ target }) => session.allowCopy(target.checked)} />
        {translate('Everyone may download the marked-up slides')}
      </label>
      <Button
        variant="secondary"
        size="sm"
        disabled={!isJoined}
        title={
          isJoined
            ? translate('Let everyone here now download the marked-up slides')
            : isLost
              ? roomIsBusy()
              : translate("Live sharing isn't set up on this server.")
        }
        onClick={session.audience.sendCopyToAll}
      >
        {translate('Send to everyone')}
      </Button>
    </section>
  );
}
