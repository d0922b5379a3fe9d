/** Requests go to `/api/v1`, unless their path begins with `/api/`: what serves others than the team has an address of its own. */
export const apiPath = (path: string): string => (path.startsWith('/api/') ? path : `/api/v1${path}`);
