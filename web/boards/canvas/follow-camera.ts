/*
 * Turns changes of the board state into camera moves while a person or the TV is followed. A jump
 * is centred at once; a spot out of the comfort zone is glided to, directly or, if it comes from a
 * cursor, after a wait. All paths share one timer, which centring, a spot back in view and the end
 * of following clear.
 */
import { centreOn, followZoom, followZoomRange, inComfortZone, type Viewport } from '#shared/boards/view.ts';
import type { BoardStore } from '../store/board-store.ts';
import type { BoardStoreState, FollowSpot } from '../store/state.ts';

/** A pointer that leaves the middle comes back most of the time. */
const PATIENCE_MS = 400;

/** Keeps in sight where somebody works, while one follows them. */
export function followCamera(
  store: BoardStore,
  size: () => { w: number; h: number },
  look: (view: Viewport, how: { fromFollow: boolean; glide: boolean }) => void,
) {
  let wait: ReturnType<typeof setTimeout> | undefined;
  const rest = () => {
    clearTimeout(wait);
    wait = undefined;
  };

  const isIn = ({ x, y }: FollowSpot, { w, h }: { w: number; h: number }) => {
    const { viewport } = store.getState();
    const { fit, largest } = followZoomRange(w, h);
    return viewport.z >= fit && viewport.z <= largest && inComfortZone(viewport, w, h, x, y);
  };
  const centre = (spot: FollowSpot, { w, h }: { w: number; h: number }, glide: boolean) => {
    rest();
    look(centreOn(spot, followZoom(store.getState().followZoom, w, h), w, h), { fromFollow: true, glide });
  };

  return {
    follow: (state: BoardStoreState, before: BoardStoreState) => {
      const { following, tvFollowing, followSpot: spot, followJump, pageId } = state;
      if (!following && !tvFollowing) {
        rest();
        return;
      }
      const isJump = followJump !== before.followJump;
      // Without a new spot object or a new `followJump`, other store updates leave the camera
      // alone.
      if (!spot || spot.pageId !== pageId || (spot === before.followSpot && !isJump)) return;
      const { w, h } = size();
      if (w === 0 || h === 0) return;
      if (isJump) centre(spot, size(), false);
      else if (isIn(spot, size())) rest();
      else if (spot.source !== 'cursor') centre(spot, size(), true);
      else {
        // `??=` lets the first timer run on, so a cursor that keeps moving outside cannot postpone
        // the move. The spot is read again when it fires.
        wait ??= setTimeout(() => {
          wait = undefined;
          const { followSpot: latest, pageId: shown } = store.getState();
          if (latest && latest.pageId === shown && !isIn(latest, size())) centre(latest, size(), true);
        }, PATIENCE_MS);
      }
    },
    stop: rest,
  };
}
