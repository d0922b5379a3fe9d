import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { useLocation } from 'react-router';
import { ScreenErrorBoundary } from '#web/foundation/ui/screen-error-boundary.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';

type FramePartProps = {
  /** Changes each time somebody asks for it; empty while nobody does. */
  asked?: string | number | undefined;
  /** They have been told that it is not there. */
  onMissing?: () => void;
  children: ReactNode;
};

/** A part beside the screens. One that fails is missing until the next path or until somebody asks for it; nothing else is. */
export function FramePart({ asked = '', onMissing, children }: FramePartProps) {
  const { pathname } = useLocation();
  return (
    <ScreenErrorBoundary
      resetKey={`${pathname} ${asked}`}
      instead={asked ? <Missing onMissing={onMissing} /> : null}
    >
      {children}
    </ScreenErrorBoundary>
  );
}

function Missing({ onMissing }: Pick<FramePartProps, 'onMissing'>) {
  const tellFailure = useFailureToast();
  const tell = useEffectEvent(() => {
    tellFailure(undefined);
    onMissing?.();
  });
  useEffect(() => tell(), []);
  return null;
}
