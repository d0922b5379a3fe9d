/** Temporary links: what their senders do with them, and what everybody sees who opens one. */
import { queryOptions } from '@tanstack/react-query';
import type { PublicLink } from '#shared/records/files.ts';
import { ApiError, apiRequest } from '#web/foundation/api.ts';
import { translate } from '#web/foundation/words.ts';

export const deleteLink = (id: string) => apiRequest('DELETE', `/temp-links/${id}`);

export const publicLinkQuery = (key: string) =>
  queryOptions({
    queryKey: ['varno', 'link', key],
    meta: { staleOn: {} },
    queryFn: async (): Promise<PublicLink> => {
      // Whoever has the link need not be signed in.
      const response = await fetch(`/api/link/${encodeURIComponent(key)}`);
      // As an answer of the server's, so that it is not asked for again.
      if (response.status === 404) {
        throw new ApiError(404, 'not_found', translate('This link does not lead anywhere.'));
      }
      if (!response.ok) throw new Error(response.statusText);
      return (await response.json()) as PublicLink;
    },
    refetchInterval: ({ state }) => (state.data?.state === 'arriving' ? 3000 : false),
  });

/** Where the file itself is. */
export const downloadUrl = ({ url }: PublicLink): string => `${url}/download`;
