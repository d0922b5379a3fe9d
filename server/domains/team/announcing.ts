import { announceInChannel } from '#server/domains/chat/public/joined.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';

/** Part of a write: the channel that was chosen for it tells that somebody is on the team now. */
export function announceColleague(organizationId: string, membershipId: string): void {
  const { announceTeamJoinsIn } = settingsOf(organizationId);
  if (announceTeamJoinsIn) announceInChannel(organizationId, announceTeamJoinsIn, membershipId);
}
