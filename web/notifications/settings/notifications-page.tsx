/*
 * Puts the notification settings page together. A section for the current host comes first, then
 * those built on the shared settings, then devices and mention rules, which take no props and do
 * not wait for the settings. The shared settings are fetched through one hook and handed down as
 * value and change.
 */
import { nativeHost, varnoDesktop } from '#web/foundation/host.ts';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { SettingsColumn } from '#web/foundation/ui/settings-column.tsx';
import { translate } from '#web/foundation/words.ts';
import { BrowserPushSection } from '../browser/browser-push-section.tsx';
import { ComputerPushSection } from '../browser/computer-push-section.tsx';
import { PhonePushSection } from '../browser/phone-push-section.tsx';
import { PushDevicesSection } from '../browser/push-devices-section.tsx';
import { ChannelNotifySection } from './channel-notify-section.tsx';
import { EmailDigestSection } from './email-digest-section.tsx';
import { MentionRulesSection } from './mention-rules-section.tsx';
import { NotificationLookSection } from './notification-look-section.tsx';
import { NotifyKindsSection } from './notify-kinds-section.tsx';
import { PauseSection } from './pause-section.tsx';
import { PopupsSection } from './popups-section.tsx';
import { QuietHoursSection } from './quiet-hours-section.tsx';
import { SoundsSection } from './sounds-section.tsx';
import { useNotificationSettings } from './use-notification-settings.ts';

export function NotificationsPage() {
  return (
    <>
      <PageHead
        eyebrow={translate('Your settings')}
        title={translate('Notifications')}
        lead={translate(
          'Choose what Halvo Varno tells you about, how, and when. These choices are yours alone and apply to every phone, computer and browser you use.',
        )}
      />
      <SettingsColumn>
        <HostSection />
        <SettingsSections />
        <PushDevicesSection />
        <MentionRulesSection />
      </SettingsColumn>
    </>
  );
}

/**
 * The phone host is tested first and wins if both are present; an ordinary browser is what
 * remains.
 */
function HostSection() {
  if (nativeHost) return <PhonePushSection />;
  return varnoDesktop ? <ComputerPushSection /> : <BrowserPushSection />;
}

/**
 * Calls the hook once for all its sections, so they work on the same value. ChannelNotifySection
 * takes no settings but stands among them, and so appears only when they have loaded.
 */
function SettingsSections() {
  const { query, value, change, error } = useNotificationSettings();
  // The read error takes the place of the sections only while there is no value; once settings are
  // loaded, a failed refetch does not remove them.
  if (!value) return query.error ? <ErrorNotice error={query.error} /> : <SkeletonRows />;
  // The hook's separate error stays out of these props and is shown once, above the sections.
  const settings = { value, change };
  return (
    <>
      <ErrorNotice error={error} />
      <PauseSection {...settings} />
      <NotifyKindsSection {...settings} />
      <SoundsSection {...settings} />
      <NotificationLookSection {...settings} />
      <PopupsSection {...settings} />
      <QuietHoursSection {...settings} />
      <ChannelNotifySection />
      <EmailDigestSection {...settings} />
    </>
  );
}
