import { useEffect } from 'react';
import { useNavigate } from 'react-router';
import { takeNavigate } from '#web/foundation/host.ts';

/** Opens the paths that the desktop or the phone app asks for, and links that do not follow the router by themselves. */
export function NavigateRequestListener() {
  const navigate = useNavigate();
  useEffect(() => {
    const open = () => {
      const path = takeNavigate();
      // As with every link, the place where somebody is already gets no second entry in the history.
      const isHere = path === location.pathname + location.search + location.hash;
      if (path) void navigate(path, { replace: isHere });
    };
    open();
    window.addEventListener('varno:navigate', open);
    return () => window.removeEventListener('varno:navigate', open);
  }, [navigate]);
  return null;
}
