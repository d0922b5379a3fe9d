/*
 * Lets a person turn this browser's notifications on or off. The state and the two actions come
 * from useWebPush; the section wraps the actions with a busy flag, an error notice and a toast,
 * then hands everything to Content, which picks one view from that state.
 */
import { useState } from 'react';
import { Button } from '#web/foundation/ui/button.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { Section } from '../settings/section.tsx';
import { useWebPush } from './use-web-push.ts';

export function BrowserPushSection() {
  const push = useWebPush();
  const toast = useToast();
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<unknown>();

  // Runs one action at a time for both buttons: the old error goes first, and a rejection lands in
  // the notice. Because the rejection is caught here, the busy flag is cleared after a failure
  // too.
  const run = async (action: () => Promise<void>) => {
    setError(undefined);
    setIsBusy(true);
    await action().catch(setError);
    setIsBusy(false);
  };
  const turnOn = () =>
    run(async () => {
      // False means that permission was not granted. That is no error, so neither toast nor notice
      // appears, and Content shows whatever the new permission calls for.
      if (await push.enable()) toast(translate('Notifications are on for this browser.'));
    });
  const turnOff = () =>
    run(async () => {
      // A rejection here skips the toast, so it is not shown unless turning off went through.
      await push.disable();
      toast(translate('Notifications are off for this browser.'));
    });

  return (
    <Section title={translate('This browser')}>
      <ErrorNotice error={error} />
      <Content {...{ ...push, isBusy, turnOn, turnOff }} />
    </Section>
  );
}

type ContentProps = Pick<ReturnType<typeof useWebPush>, 'permission' | 'serverReady' | 'on' | 'available'> & {
  isBusy: boolean;
  turnOn: () => Promise<void>;
  turnOff: () => Promise<void>;
};

/**
 * The order of the checks matters: each later view relies on the earlier ones having been ruled
 * out.
 */
function Content({ permission, serverReady, on, available, isBusy, turnOn, turnOff }: ContentProps) {
  if (permission === 'unsupported') return <p>{unsupportedText()}</p>;
  // Until the setup query has settled there is no key, and available is false. Without this wait
  // the text below would claim for a moment that notifications are not switched on.
  if (!serverReady || on === null) return <SkeletonRows rows={1} />;
  if (!available) {
    return <p>{translate('Browser notifications are not switched on for this Halvo Varno yet.')}</p>;
  }
  // Comes before the on and off views, because a blocked browser needs its settings changed and a
  // button here could not help.
  if (permission === 'denied') {
    return (
      <Notice kind="warn">
        {translate(
          'This browser is set to block notifications from Halvo Varno. Allow them in the browser’s site settings (the icon left of the address), then come back here.',
        )}
      </Notice>
    );
  }
  return on ? (
    <>
      <p>
        {translate(
          'On. You get a notification here for mentions, direct messages, replies and tickets assigned to you while Halvo Varno is closed.',
        )}
      </p>
      <footer>
        <Button variant="secondary" busy={isBusy} onClick={() => void turnOff()}>
          {translate('Turn off')}
        </Button>
      </footer>
    </>
  ) : (
    <>
      <p>
        {translate(
          'Off. Turn on to hear about mentions, direct messages, replies and tickets assigned to you while Halvo Varno is closed.',
        )}
      </p>
      <footer>
        <Button busy={isBusy} onClick={() => void turnOn()}>
          {translate('Turn on')}
        </Button>
      </footer>
    </>
  );
}

const unsupportedText = (): string =>
  /iPhone|iPad/.test(navigator.userAgent)
    ? translate(
        'On iPhone and iPad, add Halvo Varno to your Home Screen first (Share, then Add to Home Screen), open it from there, and come back to this page.',
      )
    : translate('This browser cannot show notifications from websites.');
