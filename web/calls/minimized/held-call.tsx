/*
 * Shows the call on hold, with buttons to resume or swap, merge and end it. One inner component
 * draws it for two places: a bar over the other pages, and a panel inside the call screen. Both
 * read the parked call from the call store and draw nothing without one. The buttons act through
 * the calls store, and the picture follows when the state changes.
 */
import { Merge, Pause, PhoneOff } from 'lucide-react';
import { useLayoutEffect, useState } from 'react';
import {
  type CallState,
  type ParkedCall,
  useCallMinimized,
  useCallStore,
} from '#web/foundation/call-state.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { markPage } from '#web/foundation/look/mark-page.ts';
import text from '#web/foundation/look/text.module.css';
import { useIsGuest, useMe } from '#web/foundation/me.tsx';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { calls } from '../store/calls.ts';
import style from './call-bars.module.css';

/**
 * A call that is still connecting counts too, so the button already says Swap and not Resume.
 */
const isInCall = ({ phase }: CallState) => phase === 'connecting' || phase === 'live';

/** A call on hold, over whatever the person does. The full call screen shows it itself. */
export function HeldCallBar() {
  const state = useCallStore();
  const isMinimized = useCallMinimized();
  // With a call on the full screen the bar stays away, because the panel shows the same there. It
  // comes once that call is minimized, or when there is no current call at all.
  const isShown = state.parked !== null && (!isInCall(state) || isMinimized);
  return isShown && state.parked ? <Bar parked={state.parked} /> : null;
}

function Bar({ parked }: { parked: ParkedCall }) {
  // The mark is set here and not in HeldCallBar, as this component is mounted only while the bar
  // is drawn. A layout effect runs before the browser paints, so the page does not jump.
  useLayoutEffect(() => markPage('under-held-call'), []);
  return <HeldCall parked={parked} className={classes(style.bar, style.held)} />;
}

/** The same inside of the call screen. */
export function HeldCallPanel() {
  const { parked, lockScreen } = useCallStore();
  // On the lock screen the held call and its title stay out of sight.
  return !lockScreen && parked && <HeldCall parked={parked} className={style.panel} />;
}

type HeldCallProps = { parked: ParkedCall; className: string | undefined };

function HeldCall({ parked: { title, orgId }, className }: HeldCallProps) {
  const state = useCallStore();
  const { organization, organizations } = useMe().me;
  const isGuest = useIsGuest();
  const toast = useToast();
  const [isAsking, setAsking] = useState(false);
  // The name of the held call's organization, only if it differs from the one now open. It is
  // undefined as well when the person's list does not have that organization, and then the line
  // leaves it out.
  const elsewhere =
    organization && organization.id !== orgId
      ? organizations.find(({ id }) => id === orgId)?.name
      : undefined;
  const isTalking = isInCall(state);
  // Merging needs a current call in the same organization as the held one, and a person who is no
  // guest. With the two calls in different organizations, only swapping and ending are offered.
  const canMerge = isTalking && state.call?.orgId === orgId && !isGuest;
  const merge = async () => {
    // The dialog closes before the wait, so it cannot be confirmed a second time while the merge
    // runs. A failure is told in a toast.
    setAsking(false);
    try {
      await calls.merge();
    } catch {
      toast(translate('The calls could not be merged.'), 'error');
    }
  };
  const words = translate('On hold · {title}', { title });
  return (
    <section role="status" className={className}>
      <Pause />
      <p className={text.clip} title={words}>
        {words}
        {elsewhere && ` · ${translate('In {vavado}', { vavado: elsewhere })}`}
      </p>
      <Button size="sm" variant="secondary" onClick={() => void calls.resumeParked()}>
        {isTalking ? translate('Swap') : translate('Resume')}
      </Button>
      {canMerge && (
        <Button
          size="sm"
          variant="secondary"
          icon={<Merge />}
          title={translate('Merge calls')}
          onClick={() => setAsking(true)}
        >
          <span className={style.word}>{translate('Merge calls')}</span>
        </Button>
      )}
      <IconButton
        size="sm"
        label={translate('End the call on hold')}
        icon={<PhoneOff />}
        onClick={calls.endParked}
      />
      <ConfirmDialog
        open={isAsking}
        title={translate('Merge the calls?')}
        text={translate('Everyone in the call on hold joins this call.')}
        confirmLabel={translate('Merge')}
        onConfirm={() => void merge()}
        onCancel={() => setAsking(false)}
      />
    </section>
  );
}
