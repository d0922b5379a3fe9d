import { keyedRoutes } from '#server/core/keyed-routes.ts';
import { personOfKey } from './people.ts';

/** Members, visitors and screens on a wall all use the same pages. */
export const keyedRoute = keyedRoutes('/api/j', personOfKey);
