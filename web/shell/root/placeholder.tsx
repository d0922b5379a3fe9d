import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import style from './placeholder.module.css';

/** The page while nothing is known yet. */
export function Placeholder() {
  return (
    <main className={style.page}>
      <SkeletonRows />
    </main>
  );
}
