/*
 * Links to the person's own clock in Halvo Time, once as a menu item and once as a button. Both
 * take the address, the label and the click handling from one hook, and show nothing when it
 * answers null.
 */
import { Clock } from 'lucide-react';
import type { MouseEvent } from 'react';
import { inEnglish } from '#shared/words.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { buttonLook } from '#web/foundation/ui/button.tsx';
import { useTimePeople } from './queries.ts';

/** The way to the person's own clock; nothing unless Halvo Time knows them. */
function useClockInLink() {
  const { connected, me, clockUrl } = useTimePeople();
  if (!connected || !me || !clockUrl) return null;
  // Somebody on a break has already clocked in, so they get the link that opens the app.
  const isAtWork = me.status === 'on_clock' || me.status === 'on_break';
  return {
    label: isAtWork ? inEnglish('Open Halvo Time') : inEnglish('Clock in'),
    clockUrl,
    // In a browser the link's own href does the work. In the native host the click is stopped and
    // the host opens the address, with window.open as the way out if that fails.
    open: (event: MouseEvent) => {
      if (!nativeHost) return;
      event.preventDefault();
      nativeHost.openExternal(clockUrl).catch(() => window.open(clockUrl, '_blank', 'noopener'));
    },
  };
}

export function ClockInMenuItem({ close }: { close: () => void }) {
  const clock = useClockInLink();
  if (!clock) return null;
  return (
    <a
      href={clock.clockUrl}
      target="_blank"
      rel="noopener noreferrer"
      role="menuitem"
      onClick={(event) => {
        // The click is handled before the menu closes, while the event can still be stopped.
        clock.open(event);
        close();
      }}
    >
      <Clock />
      {clock.label}
    </a>
  );
}

export function ClockInButton() {
  const clock = useClockInLink();
  if (!clock) return null;
  return (
    <a
      href={clock.clockUrl}
      target="_blank"
      rel="noopener noreferrer"
      className={buttonLook({ variant: 'secondary', size: 'sm' })}
      onClick={clock.open}
    >
      {clock.label}
    </a>
  );
}
