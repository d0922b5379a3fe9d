/*
 * Lists the active devices that get the person's notifications, each with an icon, a name, the
 * time of its last notification and a button that removes it. The list comes from the query;
 * removing calls the server, and a failure shows above the list.
 */
import { AppWindow, type LucideIcon, Monitor, Smartphone, X } from 'lucide-react';
import { useState } from 'react';
import type { PushDevice } from '#shared/records/notifications.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { removePushDevice, usePushDevices } from '../queries.ts';
import { Section } from '../settings/section.tsx';
import style from '../settings/settings.module.css';

/**
 * The Record type demands an icon for each platform, so adding a platform without one fails the
 * type check.
 */
const ICONS: Record<PushDevice['platform'], LucideIcon> = {
  web: AppWindow,
  desktop: Monitor,
  ios: Smartphone,
  android: Smartphone,
};

export function PushDevicesSection() {
  // While loading, or after a failure without data, the list is empty and the section stays
  // hidden.
  const devices = usePushDevices().data?.filter(({ active }) => active) ?? [];
  const [error, setError] = useState<unknown>();
  // Must stay below the hooks, which have to run in the same order on each render.
  if (devices.length === 0) return null;
  // The row is not taken out here; it goes once the query's data no longer holds it as active.
  const remove = (id: string) => {
    setError(undefined);
    removePushDevice(id).catch(setError);
  };
  return (
    <Section title={translate('Where your notifications go')}>
      <ErrorNotice error={error} />
      <ul
        aria-label={translate('Phones, computers and browsers that get notifications')}
        className={style.list}
      >
        {devices.map((device) => {
          const { id, platform, thisSession, lastPushAt } = device;
          const Icon = ICONS[platform];
          const name = nameOf(device);
          return (
            <li key={id}>
              <Icon />
              <span className={style.name}>
                {name}
                {thisSession && translate(' (this one)')}
                <small>{lastPushAt ? <LastNotified at={lastPushAt} /> : translate('Not notified yet')}</small>
              </span>
              <IconButton
                size="sm"
                icon={<X />}
                label={translate('Stop notifications to {name}', { name })}
                onClick={() => remove(id)}
              />
            </li>
          );
        })}
      </ul>
    </Section>
  );
}

/**
 * A component of its own because useAgoText is a hook, which may not be called conditionally
 * inside the list's loop.
 */
const LastNotified = ({ at }: { at: string }) => translate('Last notified {when}', { when: useAgoText(at) });

/**
 * The device's own label wins; a missing or empty one falls back to a general name for the
 * platform.
 */
function nameOf({ label, platform }: PushDevice): string {
  if (label) return label;
  if (platform === 'ios') return translate('iPhone');
  if (platform === 'android') return translate('Android phone');
  return platform === 'desktop' ? translate('Halvo Varno on a computer') : translate('A browser');
}
