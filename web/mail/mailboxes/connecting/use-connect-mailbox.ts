import { useMutation } from '@tanstack/react-query';
import { useNavigate } from 'react-router';
import { leaveFor } from '#web/foundation/host/crm-embed.ts';
import { finishDesktopMailConnect } from '#web/foundation/host/desktop-mail-connect.ts';
import { nativeHost, varnoDesktop } from '#web/foundation/host.ts';
import { type ConnectStart, startConnect } from '../queries.ts';

export type MailboxConnect = ReturnType<typeof useConnectMailbox>;

/**
 * Connects a mailbox by consent on the provider's page, one at a time. However the answer comes back, it ends on the mailboxes
 * page with a query that tells what came of it; whoever breaks off is back where they were.
 */
export function useConnectMailbox() {
  const navigate = useNavigate();
  const { mutate, isPending, variables, error } = useMutation({
    mutationFn: async (start: ConnectStart) => {
      const { url } = await startConnect({ ...start, ...(varnoDesktop && { client: 'desktop' }) });
      if (nativeHost) return nativeHost.connectMailbox?.(url);
      if (varnoDesktop) return finishDesktopMailConnect(url);
      await leaveFor(url);
      return undefined;
    },
    onSuccess: (result) => {
      if (result) void navigate(`/app/mailboxes?${new URLSearchParams(result)}`);
    },
  });
  return { connect: mutate, waitsFor: isPending ? variables.provider : undefined, error };
}
