/** Links come from e-mails, other apps and colleagues, whichever organization is at work here by then. */
import type { Me } from '#shared/records/me.ts';
import { ORGANIZATION_IN_ADDRESS } from '#shared/vocabulary/paths.ts';
import { shownIn } from './history-guard.ts';
import { activateOrganization, readPlaceOf } from './queries.ts';

/** For a page that has just begun. Where the link belongs to another organization of the person, another page begins there. */
export async function goWhereLinkLeads({ organization, organizations }: Me): Promise<void> {
  const address = new URL(location.href);
  const named = address.searchParams.get(ORGANIZATION_IN_ADDRESS);
  address.searchParams.delete(ORGANIZATION_IN_ADDRESS);
  // Its work is done: whoever copies the address passes on a place, and a later visit stays where the person is by then.
  if (named) history.replaceState(history.state, '', address);
  // Whoever goes back, or loads a page anew, follows no link: they stay in the organization in which they work by now.
  const isSeen = shownIn() !== undefined;
  if (isSeen || organizations.length < 2 || !address.pathname.startsWith('/app')) return;
  try {
    const organizationId = named ?? (await placeOf(address.pathname));
    const isElsewhere =
      organizationId !== organization?.id && organizations.some(({ id }) => id === organizationId);
    if (!organizationId || !isElsewhere) return;
    await activateOrganization(organizationId);
  } catch {
    // The page stays where it is, and tells what it does not find there.
    return;
  }
  location.reload();
  // What this one would still draw belongs to the organization before.
  await new Promise(() => {});
}

/** Only records have places of their own. */
const placeOf = async (pathname: string): Promise<string | null> =>
  /\/[\da-f-]{36}(\/|$)/i.test(pathname) ? (await readPlaceOf(pathname)).organizationId : null;
