/*
 * Shows whether this phone may give notifications and, while that is undecided, offers a button
 * that asks for permission. The query's answer picks the view, and the line about calls on the
 * lock screen stands below in every case.
 */
import { useMutation } from '@tanstack/react-query';
import { LockScreenCallsLine } from '#web/calls/public/lock-screen-calls-line.tsx';
import { nativeHost } from '#web/foundation/host.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { askForPhonePush, usePhonePush } from '../queries.ts';
import { Section } from '../settings/section.tsx';

export function PhonePushSection() {
  // The permission is undefined while the query is pending, and also if it fails without data. The
  // last view therefore checks isPending as well: otherwise “Off” would show beside the skeleton
  // during loading. After a failure, the person still gets the button.
  const { data: permission, isPending } = usePhonePush();
  // A phone that does not want to leaves all as it was.
  const asking = useMutation({ mutationFn: askForPhonePush });
  // The views exclude one another by their conditions. A denied permission gets directions to the
  // phone's settings, worded for iOS or else for Android, in place of the button.
  return (
    <Section title={translate('This phone')}>
      {isPending && <SkeletonRows rows={1} />}
      {permission === 'granted' && (
        <p>
          {translate(
            'On. This phone gets a notification for mentions, direct messages, replies and tickets assigned to you while Halvo Varno is closed.',
          )}
        </p>
      )}
      {permission === 'denied' && (
        <Notice kind="warn">
          {translate('Notifications are off for Halvo Varno on this phone. Turn them on in {where}.', {
            where:
              nativeHost?.platform === 'ios'
                ? translate('Settings, Notifications, Halvo Varno')
                : translate('Settings, Apps, Halvo Varno, Notifications'),
          })}
        </Notice>
      )}
      {!isPending && permission !== 'granted' && permission !== 'denied' && (
        <>
          <p>
            {translate(
              'Off. Turn on to hear about mentions, direct messages, replies and tickets assigned to you while Halvo Varno is closed.',
            )}
          </p>
          <footer>
            <Button busy={asking.isPending} onClick={() => asking.mutate()}>
              {translate('Turn on')}
            </Button>
          </footer>
        </>
      )}
      <LockScreenCallsLine />
    </Section>
  );
}
