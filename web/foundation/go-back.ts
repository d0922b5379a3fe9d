import { useNavigate } from 'react-router';

/** The router numbers the entries of a tab's history. What lies before the first is not ours. */
export const isFirstEntry = (): boolean => !((history.state as { idx?: number } | null)?.idx ?? 0);

/** Back to where the person was in the app, or to `otherwise` when they began here. */
export function useGoBack(otherwise: string): () => void {
  const navigate = useNavigate();
  return () => {
    if (isFirstEntry()) void navigate(otherwise, { replace: true });
    else void navigate(-1);
  };
}
