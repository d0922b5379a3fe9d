/** Looking at what somebody else does: a person, or a host who brings everyone along. */

import type { Viewport } from '#shared/boards/view.ts';
import type { BoardPerson, LiveNews } from '#shared/records/boards.ts';
import { compareNames } from '#web/foundation/name-order.ts';
import type { StoreCore } from './core.ts';
import type { Presence } from './presence.ts';
import type { FollowSpot } from './state.ts';

/** For so long a pointer does not draw the eye away from what somebody has just written. */
const spotHoldMs = 1500;
const followGlideMs = 200;
const FRAME_MS = 16;

export function createFollowing(core: StoreCore, presence: Presence) {
  const spots = new Map<string, FollowSpot>();
  let glide: ReturnType<typeof setInterval> | undefined;

  const roleOf = (personId: string) => core.get().people.find(({ id }) => id === personId)?.role;
  const isTv = () => core.get().me?.kind === 'tv';
  const isFollowed = (personId: string) => {
    const { following, tvFollowing } = core.get();
    return following === personId || (tvFollowing && isTv() && roleOf(personId) === 'host');
  };

  /** The reader went their own way; the screen offers to follow again. */
  function stop(): void {
    const { following } = core.get();
    if (following === null) return;
    core.patch({ following: null, stoppedFollowing: following, followSpot: null, followZoom: null });
    presence.tell({ follow: null });
  }

  function follow(personId: string | null): void {
    const { me, following, followJump } = core.get();
    if (isTv() || personId === me?.personId || personId === following) return;
    core.patch({
      following: personId,
      stoppedFollowing: null,
      followSpot: spots.get(personId ?? '') ?? null,
      followZoom: null,
      followJump: followJump + 1,
    });
    presence.tell({ follow: personId });
    presence.start();
  }

  /** Those one could follow, by name. */
  function followable(): BoardPerson[] {
    const { people, me } = core.get();
    return people
      .filter(({ id, present, me: isMe, kind }) => {
        const isPerson = kind === 'member' || kind === 'visitor';
        return present && isPerson && !isMe && id !== me?.personId;
      })
      .toSorted((a, b) => compareNames(a.name, b.name) || (a.id < b.id ? -1 : 1));
  }

  function nextPerson(step: 1 | -1): void {
    const people = followable();
    const current = people.findIndex(({ id }) => id === core.get().following);
    const first = step === 1 ? 0 : people.length - 1;
    const next = current < 0 ? first : (current + step + people.length) % people.length;
    follow(people[next]?.id ?? core.get().following);
  }

  function setTvFollowsHost(tvFollowing: boolean): void {
    const ofHosts = [...spots].filter(([personId]) => roleOf(personId) === 'host').map(([, spot]) => spot);
    const newest = ofHosts.reduce<FollowSpot | null>(
      (best, spot) => (best && best.at > spot.at ? best : spot),
      null,
    );
    const { followJump, followSpot } = core.get();
    core.patch({ tvFollowing, followJump: followJump + 1, followSpot: tvFollowing ? newest : followSpot });
  }

  function stopGlide(): void {
    clearInterval(glide);
  }

  function glideTo(target: Viewport): void {
    stopGlide();
    const from = core.get().viewport;
    const start = performance.now();
    glide = setInterval(() => {
      const t = Math.min(1, (performance.now() - start) / followGlideMs);
      const p = 1 - (1 - t) ** 2;
      const between = (member: keyof Viewport) => from[member] + (target[member] - from[member]) * p;
      core.patch({ viewport: t === 1 ? target : { x: between('x'), y: between('y'), z: between('z') } });
      if (t === 1) stopGlide();
    }, FRAME_MS);
  }

  /** Somebody worked here. Whoever follows them looks there; another page is turned to at once. */
  function addSpot(personId: string, spot: Omit<FollowSpot, 'at'>): void {
    const at = Date.now();
    const last = spots.get(personId);
    if (spot.source === 'cursor' && last && last.source !== 'cursor' && at - last.at < spotHoldMs) return;
    const followSpot = { ...spot, at };
    spots.set(personId, followSpot);
    if (!isFollowed(personId)) return;
    const { pages, pageId, followJump } = core.get();
    const isElsewhere = spot.pageId !== pageId;
    if (!isElsewhere) core.patch({ followSpot });
    else if (pages.some(({ id }) => id === spot.pageId)) {
      core.patch({ pageId: spot.pageId, selection: new Set(), followSpot, followJump: followJump + 1 });
    }
  }

  function onView(personId: string, { pageId, ...viewport }: NonNullable<LiveNews['view']>): void {
    const { board, me, following, tvFollowing, followSpot, pages } = core.get();
    const isLed = roleOf(personId) === 'host' && ((board?.followHost && me?.role !== 'host') || isTv());
    const isFollowing = following === personId;
    if (!isLed && !isFollowing) return;
    if (pageId !== core.get().pageId && pages.some(({ id }) => id === pageId)) {
      core.patch({ pageId, selection: new Set() });
    }
    if (isLed && isTv() && !tvFollowing && !isFollowing) return;
    const hasSpot = followSpot !== null && (!isLed || (isTv() && tvFollowing));
    if (!isLed || hasSpot) core.patch({ followZoom: viewport.z });
    if (!hasSpot) glideTo(viewport);
  }

  return {
    follow,
    followable,
    nextPerson,
    setTvFollowsHost,
    stop,
    glideTo,
    stopGlide,
    addSpot,
    onView,
    forget: () => spots.clear(),
  };
}
