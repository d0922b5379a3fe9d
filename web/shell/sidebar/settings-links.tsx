import { useId } from 'react';
import { inEnglish } from '#shared/words.ts';
import { isGuestSession, useCan } from '#web/foundation/me.tsx';
import { translate } from '#web/foundation/words.ts';
import { useSibboStatus, useVoiceAvailable } from '../feature-hooks.ts';
import { type Place, PlaceLinks } from './places.tsx';
import style from './sidebar.module.css';

export function SettingsLinks() {
  const heading = useId();
  const forMembers = useMemberPlaces();
  return (
    <nav aria-labelledby={heading}>
      <h2 id={heading} className={style.head}>
        {translate('Settings')}
      </h2>
      <PlaceLinks
        places={[
          ...(isGuestSession() ? [] : forMembers),
          { to: '/app/notifications', icon: 'notifications', name: translate('Notifications') },
          { to: '/app/appearance', icon: 'appearance', name: translate('Appearance') },
          { to: '/app/language', icon: 'language', name: translate('Language') },
        ]}
      />
    </nav>
  );
}

function useMemberPlaces(): (Place | false)[] {
  const canManage = useCan()('varno.manage');
  const hasVoice = useVoiceAvailable();
  const hasAgent = useSibboStatus().data?.agent ?? false;
  return [
    { to: '/app/organization', icon: 'organization', name: translate('Organization') },
    { to: '/app/saved-replies', icon: 'savedReplies', name: translate('Saved replies') },
    { to: '/app/mailboxes', icon: 'mailboxes', name: translate('Mailboxes') },
    canManage && { to: '/app/live-chat', icon: 'liveChat', name: translate('Live chat') },
    { to: '/app/sorting', icon: 'sorting', name: translate('Sorting and sharing') },
    canManage && { to: '/app/approval-types', icon: 'approvals', name: translate('Approvals') },
    { to: '/app/ketto-ai', icon: 'qimo', name: inEnglish('Halvo Qimo') },
    hasVoice && { to: '/app/voice', icon: 'voice', name: translate('Voice') },
    hasAgent && { to: '/app/sibbo-memory', icon: 'memory', name: translate('Sibbo’s memory') },
    canManage && { to: '/app/connections', icon: 'connections', name: translate('Connected apps') },
    { to: '/app/integrations', icon: 'integrations', name: translate('Apps and API') },
    { to: '/app/team', icon: 'team', name: translate('Team') },
    canManage && {
      to: '/app/support-access',
      icon: 'supportAccess',
      name: translate('Halvo Support access'),
    },
  ];
}
