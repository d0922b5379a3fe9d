/** How people are shown: pictures, nicknames, roles. */
import { useQuery } from '@tanstack/react-query';
import { type ComponentProps, type CSSProperties, useState } from 'react';
import type { PictureVersion, TeamNickname } from '#shared/records/people.ts';
import { type MemberRole, ROLE_LABELS } from '#shared/vocabulary/membership.ts';
import { useLocalFileUrl } from './host/local-addresses.ts';
import { classes } from './look/classes.ts';
import { useMe } from './me.tsx';
import { myNicknameQuery, picturesQuery, teamNicknamesQuery } from './queries.ts';
import avatarStyle from './ui/avatar.module.css';
import { Avatar } from './ui/avatar.tsx';
import { translate } from './words.ts';

export const roleLabel = (role: MemberRole): string => translate(ROLE_LABELS[role]);

type AvatarProps = ComponentProps<typeof Avatar>;

/** The picture of a member who has one, else the initials. */
export function PersonAvatar({
  membershipId,
  ...avatar
}: AvatarProps & { membershipId: string | null | undefined }) {
  // Selects just this member's version, so an avatar need not render anew when somebody else's
  // picture changes. It is undefined until the list is read, and for whoever has no picture.
  const version = usePictures((pictures) => pictures.find((one) => one.membershipId === membershipId)?.v);
  // The given props come last, so a `seed` among them wins over the membership id.
  const initials = { seed: membershipId ?? undefined, ...avatar };
  return membershipId && version ? (
    <PictureAvatar membershipId={membershipId} version={version} {...initials} />
  ) : (
    <Avatar {...initials} />
  );
}

/**
 * For callers who know the version already. The initials stand in while there is no address and
 * after the image has failed.
 */
export function PictureAvatar({
  membershipId,
  version,
  ...avatar
}: AvatarProps & { membershipId: string; version: string }) {
  // The version is part of the address, so a new picture is not mistaken for a cached older one.
  // It is encoded because it may hold a slash: `a/1` becomes `a%2F1`.
  const address = useLocalFileUrl(`/api/v1/pictures/${membershipId}?v=${encodeURIComponent(version)}`);
  // Keeps the address that failed, not a mere yes: with a new version the address differs and the
  // picture is tried again, with nothing to reset.
  const [failed, setFailed] = useState<string>();
  if (!address || failed === address) return <Avatar {...avatar} />;
  // The image uses only these three of the props; the others matter to the initials alone.
  const { size = 44, square = false, className } = avatar;
  return (
    <img
      src={address}
      alt=""
      draggable={false}
      onError={() => setFailed(address)}
      className={classes(avatarStyle.avatar, square && avatarStyle.square, className)}
      style={{ '--size': `${size}px` } as CSSProperties}
    />
  );
}

/**
 * One shared empty map, so whoever depends on it sees the same object at every render.
 */
const NOBODY: ReadonlyMap<string, string> = new Map();
/**
 * Kept outside the hooks: React Query runs `select` again when it gets a new function, and would
 * then build the map at each render.
 */
const byMember = (pictures: PictureVersion[]) =>
  new Map(pictures.map(({ membershipId, v }) => [membershipId, v]));
const namesByMember = (names: TeamNickname[]) =>
  new Map(names.map(({ membershipId, nickname }) => [membershipId, nickname]));

/** The version of each member's picture, by membership id. */
export const usePictureVersions = (): ReadonlyMap<string, string> => usePictures(byMember) ?? NOBODY;

/**
 * All callers share one query and each picks its own answer from it. It does not run without an
 * organization.
 */
function usePictures<Answer>(select: (pictures: PictureVersion[]) => Answer): Answer | undefined {
  const { organization } = useMe().me;
  return useQuery({ ...picturesQuery, select, enabled: Boolean(organization) }).data;
}

/** The person's own; `ask`: whether to read it at all. */
export function useMyNickname(ask = true) {
  const { membership, varnoGuest } = useMe().me;
  return useQuery({
    ...myNicknameQuery(membership?.id),
    enabled: ask && !varnoGuest && Boolean(membership),
  });
}

/** What people here call each other, by membership id. */
export function useTeamNicknames(): ReadonlyMap<string, string> {
  // The names are asked for by organization, but the query runs only for members who are not
  // guests.
  const { organization, membership, varnoGuest } = useMe().me;
  const enabled = !varnoGuest && Boolean(membership);
  const query = teamNicknamesQuery(organization?.id);
  return useQuery({ ...query, select: namesByMember, enabled }).data ?? NOBODY;
}
