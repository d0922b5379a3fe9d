/*
 * Draws the picture of a row's author, or an avatar made from the name where no picture version is
 * known.
 */
import { PictureAvatar } from '#web/foundation/people.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { useRowPictures } from './reply-context.tsx';

type RowAvatarProps = {
  name: string;
  membershipId: string | undefined;
  /** What the tint is chosen from where nobody of the organization wrote it. */
  seed?: string | undefined;
};

export function RowAvatar({ name, membershipId, seed = membershipId }: RowAvatarProps) {
  // A missing membership looks up the empty key; the check below still demands a membership before
  // it draws a picture.
  const version = useRowPictures().get(membershipId ?? '');
  const initials = { name, size: 36, square: true, ...(seed && { seed }) };
  return membershipId && version ? (
    <PictureAvatar membershipId={membershipId} version={version} {...initials} />
  ) : (
    <Avatar {...initials} />
  );
}
