/*
 * Shows a PDF at a given address, with a spinner until the local address is known and the
 * separately imported page view has arrived.
 */
import { useLocalFileUrl } from '#web/foundation/host/local-addresses.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import style from './viewer.module.css';

export const waiting = (
  <span className={style.waiting}>
    <Spinner />
  </span>
);

const PdfView = onDemand(async () => (await import('../public/pages/pdf-view.tsx')).PdfView, waiting);

type PdfSlideProps = { address: string; name: string; onZoom: (zoomed: boolean) => void };

export function PdfSlide({ address, ...view }: PdfSlideProps) {
  // There may be no address yet. The page view is mounted once there is one, so its `url` is never
  // empty.
  const url = useLocalFileUrl(address);
  return url ? <PdfView url={url} {...view} /> : waiting;
}
