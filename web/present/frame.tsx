/*
 * Shows the presenter's dialog and the follower's layer, each from a store of its own, so one can
 * be open without the other. Closing sets its store to null. The `key` makes another file or link
 * start with fresh state.
 */
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useStore } from '#web/foundation/store.ts';
import { followed } from './followed.ts';
import { presented } from './presented.ts';

const PresenterDialog = onDemand(
  async () => (await import('./presenting/presenter-dialog.tsx')).PresenterDialog,
);

const FollowLayer = onDemand(async () => (await import('./joining/follow-layer.tsx')).FollowLayer);

const stopFollowing = () => followed.set(null);

/** The file that the person presents, or follows, whatever else they open. */
export function PresenterHost() {
  const now = useStore(presented);
  const other = useStore(followed);
  return (
    <>
      {now && <PresenterDialog key={now.file.id} {...now} onClose={() => presented.set(null)} />}
      {other && <FollowLayer key={other.linkKey} {...other} onClose={stopFollowing} />}
    </>
  );
}
