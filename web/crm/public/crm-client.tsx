import { createContext, type ReactNode, useContext } from 'react';
import type { CrmClient } from '#shared/records/crm.ts';
import { useCrmLink } from '#web/foundation/queries.ts';

const ClientContext = createContext<CrmClient | null>(null);

/** Tells what is inside whose ticket or conversation it is. */
export const CrmClientProvider = ({
  client,
  children,
}: {
  client: CrmClient | null;
  children: ReactNode;
}) => <ClientContext value={client}>{children}</ClientContext>;

/** The client of this place, and whether there is a CRM at all. Guests have none. */
export function useCrmContext(): { connected: boolean; client: CrmClient | null } {
  const client = useContext(ClientContext);
  return { connected: useIsCrmConnected(), client };
}

export const useIsCrmConnected = (): boolean => useCrmLink().data?.status === 'connected';
