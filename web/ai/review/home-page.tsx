import { Navigate, useLocation } from 'react-router';
import { useQimoStatus } from '#web/foundation/queries.ts';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { QimoReviewPage } from './review-page.tsx';

/** While Halvo Qimo is off there is nothing to review, and it is switched on in its settings. */
export function QimoHomePage() {
  const { data: status, error } = useQimoStatus();
  const { state } = useLocation();
  if (!status) return error ? <ErrorNotice error={error} /> : <SkeletonRows />;
  return status.enabled ? <QimoReviewPage /> : <Navigate to="/app/ketto-ai/settings" replace state={state} />;
}
