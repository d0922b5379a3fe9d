/*
 * Holds what task screens share: a frame that takes the focus when it opens, and a hook that
 * reports to a parent while work is running.
 */
import { ChevronLeft } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useId, useRef } from 'react';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './task-screens.module.css';

type TaskFrameProps = {
  title: string;
  /** Beside the title. */
  about?: ReactNode;
  onBack: () => void;
  children: ReactNode;
};

/** The way back to the chat, the screen's name, and the screen. */
export function TaskFrame({ title, about, onBack, children }: TaskFrameProps) {
  const titleId = useId();
  const heading = useRef<HTMLHeadingElement>(null);
  // Runs once, on mount, so that a screen reader starts at the new screen's name.
  useEffect(() => heading.current?.focus({ preventScroll: true }), []);
  return (
    <section tabIndex={-1} aria-labelledby={titleId} className={style.screen}>
      <header className={style.head}>
        <IconButton label={translate('Back')} icon={<ChevronLeft className="icon-flip" />} onClick={onBack} />
        <h3 id={titleId} ref={heading} tabIndex={-1}>
          {title}
        </h3>
        {about && <span>{about}</span>}
      </header>
      {children}
    </section>
  );
}

/** Lets the figure think as long as Sibbo does. */
export function useTellRunning(isRunning: boolean, onRunning: (isRunning: boolean) => void): void {
  // Calls the newest onRunning without being a dependency, so a parent that passes a new function
  // on each render does not set off a false and a true.
  const tell = useEffectEvent(onRunning);
  useEffect(() => {
    if (!isRunning) return undefined;
    tell(true);
    // Also runs on unmount, so a screen closed in the middle of its work does not leave the parent
    // at true.
    return () => tell(false);
  }, [isRunning]);
}
