/** The signed-in person, as every screen reads them. */
import { createContext, type ReactNode, useContext, useMemo } from 'react';
import type { Me } from '#shared/records/me.ts';
import type { Permission } from '#shared/vocabulary/membership.ts';

type MeContext = { me: Me; refresh: () => Promise<void> };

const Context = createContext<MeContext | null>(null);

export function MeProvider({ me, refresh, children }: MeContext & { children: ReactNode }) {
  const value = useMemo(() => ({ me, refresh }), [me, refresh]);
  return <Context value={value}>{children}</Context>;
}

export function useMe(): MeContext {
  const value = useContext(Context);
  if (!value) throw new Error('useMe works only for a signed-in person.');
  return value;
}

/** Tells whether the person may do something in the active organization. */
export function useCan(): (permission: Permission) => boolean {
  const { me } = useMe();
  return (permission) => me.membership?.permissions.includes(permission) ?? false;
}

/** Guests see the conversations that they are in, and little else. Who is not signed in is none. */
export const useIsGuest = (): boolean => useContext(Context)?.me.varnoGuest ?? false;

/** Whether the person may do something as one of the team. Guests may not, nor those who are not signed in. */
export function useTeamCan(permission: Permission): boolean {
  const me = useContext(Context)?.me;
  return me?.varnoGuest !== true && (me?.membership?.permissions.includes(permission) ?? false);
}
