import { useNavigate } from 'react-router';

/** Back to where one came from, or to the boards. */
export function useLeaveBoard(): () => void {
  const navigate = useNavigate();
  return () => {
    const { idx = 0 } = (window.history.state ?? {}) as { idx?: number };
    if (idx > 0) void navigate(-1);
    else void navigate('/app/lumra', { replace: true });
  };
}
