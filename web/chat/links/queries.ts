/** Temporary links: what their senders do with them, and what everybody sees who opens one. */
import { queryOptions } from '@tanstack/react-query';
import type { PublicLink } from '#shared/records/files.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';

export const deleteLink = (id: string) => apiRequest('DELETE', `/temp-links/${id}`);

export const publicLinkQuery = (key: string) =>
  queryOptions({
    queryKey: ['varno', 'link', key],
    queryFn: async (): Promise<PublicLink> => {
      // Whoever has the link need not be signed in.
      const response = await fetch(`/api/link/${encodeURIComponent(key)}`);
      if (response.status === 404) throw new UserError(translate('This link does not lead anywhere.'));
      if (!response.ok) throw new Error(response.statusText);
      return (await response.json()) as PublicLink;
    },
    refetchInterval: ({ state }) => (state.data?.state === 'arriving' ? 3000 : false),
  });

/** Where the file itself is. */
export const downloadUrl = ({ url }: PublicLink): string => `${url}/download`;
