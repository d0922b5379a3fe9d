/**
 * What the phone asked for and the page can only do in another organization: it waits on the device while the page is loaded
 * anew there. `wipeDevice` forgets it.
 */

import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { keptRecord } from '#web/foundation/device/kept-json.ts';
import { beginThere } from '../root/may-leave.ts';
import { quietly } from './native-plugins.ts';
import { switchOrganization } from './phone-fetch.ts';
import { currentOrganization } from './session.ts';
import { readMe } from './tell-phone.ts';

const ID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;
export const isId = (value: unknown): value is string => typeof value === 'string' && ID.test(value);

/** The organization, when it is another one than that of the page. */
export async function elsewhere(organizationId: unknown): Promise<string | undefined> {
  if (!isId(organizationId)) return undefined;
  const here = currentOrganization() || (await readMe())?.organization?.id;
  return here && !isSame(here, organizationId) ? organizationId : undefined;
}

const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

/** Keeps one request of a kind. `read` answers nothing for what this app did not write, or what has waited too long. */
export function waitingRequest<Request extends { orgId: string | null; at: number }>(
  key: string,
  read: (kept: Partial<Request>) => Request | undefined,
) {
  const keep = (request: Request | null) => keepOnDevice(key, request && JSON.stringify(request));
  const find = () => read(keptRecord<Request>(readFromDevice(key)));
  return {
    keep,
    find,
    /** Goes to the organization of the request. A page that begins there takes it; one that has to stay runs it itself. */
    follow: async (run: (request: Request) => Promise<void>): Promise<void> => {
      const { orgId } = find() ?? {};
      if (!orgId) return;
      if (!(await switchOrganization(orgId))) {
        keep(null);
        return;
      }
      beginThere('/app', () => {
        const request = find();
        keep(null);
        if (request) void quietly(run(request));
      });
    },
    /** Gives it once, and only where it belongs. */
    take: async (): Promise<Request | undefined> => {
      const request = find();
      keep(null);
      return request && !(await elsewhere(request.orgId)) ? request : undefined;
    },
  };
}

/** Clocks of phones are set, too. */
export const isWithin = (ms: number, at: unknown): at is number =>
  typeof at === 'number' && Number.isFinite(at) && Math.abs(Date.now() - at) < ms;
