import { useQuery } from '@tanstack/react-query';
import type { ComponentProps } from 'react';
import type { MyNickname } from '#shared/records/people.ts';
import { apiRequest } from './api.ts';
import { isMemberSession, useMe } from './me.tsx';
import { Avatar } from './ui/avatar.tsx';

type PersonAvatarProps = ComponentProps<typeof Avatar> & { membershipId: string | null | undefined };

export function PersonAvatar({ membershipId, ...avatar }: PersonAvatarProps) {
  return <Avatar seed={membershipId ?? undefined} {...avatar} />;
}

export function useMyNickname() {
  const { membership } = useMe().me;
  return useQuery({
    queryKey: ['varno', 'nickname', 'me', membership?.id],
    queryFn: () => apiRequest<MyNickname>('GET', '/me/nickname'),
    staleTime: 60_000,
    enabled: isMemberSession() && Boolean(membership),
  });
}
