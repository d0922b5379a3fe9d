import { Component, type ErrorInfo, type ReactNode } from 'react';
import { Button } from '#web/foundation/ui/button.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { translate } from '#web/foundation/words.ts';
import { MissingPart } from '../on-demand.tsx';

type Props = {
  /** A failed screen is tried anew when this changes; without it, when the person moves in the browser's history. */
  resetKey?: string;
  /** What to show in place of what failed; a notice with ways on when nothing is given. */
  instead?: ReactNode;
  children: ReactNode;
};
type State = { failed: boolean; resetKey?: string | undefined };

/** Keeps a screen that throws from taking everything around it along. */
export class ScreenErrorBoundary extends Component<Props, State> {
  override state: State = { failed: false, resetKey: this.props.resetKey };

  static getDerivedStateFromError(): Partial<State> {
    return { failed: true };
  }

  static getDerivedStateFromProps({ resetKey }: Props, state: State): State | null {
    return resetKey === state.resetKey ? null : { failed: false, resetKey };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    // An error's message may hold what people wrote, which does not belong in a log.
    const name = error instanceof Error ? error.name : typeof error;
    console.error('[screen]', name, componentStack?.trim().split('\n', 4).join('\n'));
    if (this.props.resetKey === undefined) window.addEventListener('popstate', this.tryAgain, { once: true });
  }

  override componentWillUnmount(): void {
    window.removeEventListener('popstate', this.tryAgain);
  }

  tryAgain = (): void => this.setState({ failed: false });

  override render(): ReactNode {
    const { children, instead } = this.props;
    const missing = missingPart(instead);
    return this.state.failed ? missing.instead : <MissingPart value={missing}>{children}</MissingPart>;
  }
}

function ScreenFailed() {
  return (
    <div role="alert">
      <EmptyState
        isScreen
        tint="sky"
        title={translate('This screen could not open')}
        text={translate(
          'Something on it went wrong. The rest of Halvo Varno still works. If it keeps happening, update the app.',
        )}
        action={
          <>
            <Button variant="secondary" onClick={() => history.back()}>
              {translate('Go back')}
            </Button>
            <Button onClick={() => location.reload()}>{translate('Open again')}</Button>
          </>
        }
      />
    </div>
  );
}

// The same objects each time: with another one React looks through everything inside for who uses it.
const FAILED_SCREEN = { instead: <ScreenFailed />, isAwaited: true };
const NOTHING = { instead: null, isAwaited: false };

function missingPart(instead: ReactNode) {
  if (instead === undefined) return FAILED_SCREEN;
  return instead === null ? NOTHING : { instead, isAwaited: false };
}
