import { useEffect, useState } from 'react';
import { ReportForm } from './report-form.tsx';

/**
 * Mounted once by the frame; opens for whoever calls `askReport`. It comes with the first load: people need it most
 * when something else does not come.
 */
export function ReportProblemSheet() {
  const [report, setReport] = useState<{ screenshot: Blob | null } | null>(null);
  useEffect(() => {
    // A phone that is shaken again while somebody writes changes nothing.
    const open = ({ detail }: CustomEvent<{ screenshot: Blob | null }>) => setReport((old) => old ?? detail);
    window.addEventListener('varno:report', open);
    return () => window.removeEventListener('varno:report', open);
  }, []);
  return report && <ReportForm screenshot={report.screenshot} onClose={() => setReport(null)} />;
}
