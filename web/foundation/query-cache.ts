import { QueryClient } from '@tanstack/react-query';
import { ApiError } from './api.ts';

/** The page's one cache of server data. Every key begins with `varno`. */
export const appQueryCache = new QueryClient({
  defaultOptions: {
    queries: {
      staleTime: 10_000,
      refetchOnWindowFocus: 'always',
      retry: (failures, error) => failures < 2 && !refusedByServer(error),
    },
    // Without a connection what a person does fails and is told, instead of happening by itself much later.
    mutations: { networkMode: 'always' },
  },
});

/** Asking again cannot help: the server understood and said no. */
function refusedByServer(error: unknown): boolean {
  return error instanceof ApiError && error.status >= 400 && error.status < 500;
}
