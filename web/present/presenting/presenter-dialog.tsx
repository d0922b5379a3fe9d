import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useEffect, useEffectEvent, useId, useLayoutEffect, useRef, useState } from 'react';
import { formatElapsed } from '#shared/vocabulary/presentation-model.ts';
import { slideDeckKinds } from '#shared/vocabulary/presentations.ts';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { SlideView } from '#web/files/public/slides/slide-view.tsx';
import { formatNumber } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { EndQuestion } from './end-question.tsx';
import style from './presenter-dialog.module.css';
import { openPresenterSession, type PresentedFile, type PresenterSession } from './presenter-session.ts';
import { ShareSection } from './share-section.tsx';
import { usePresenterKeys } from './use-presenter-keys.ts';

type PresenterDialogProps = {
  file: PresentedFile;
  /** Takes a copy that somebody drew on where it belongs. */
  saveCopy: (copy: File) => Promise<void>;
  onClose: () => void;
};

/** Presents a file: the slide, the way to the next one, and how others follow. */
export function PresenterDialog({ file, saveCopy, onClose }: PresenterDialogProps) {
  const labelId = useId();
  const session = useSession(file, onClose);
  return (
    <Modal open onDismiss={onClose} labelledBy={labelId} className={style.presenter}>
      {session && <Presenter {...{ file, session, saveCopy, onClose, labelId }} />}
    </Modal>
  );
}

function useSession({ id, name, kind }: PresentedFile, onClose: () => void): PresenterSession | null {
  const toast = useToast();
  const [session, setSession] = useState<PresenterSession | null>(null);
  const onOver = useEffectEvent((message: string) => {
    toast(message);
    onClose();
  });
  useEffect(() => {
    const opened = openPresenterSession({ id, name, kind }, { onOver: (message) => onOver(message) });
    setSession(opened);
    return opened.release;
  }, [id, name, kind]);
  return session;
}

type PresenterProps = PresenterDialogProps & { session: PresenterSession; labelId: string };

function Presenter({ file, session, saveCopy, onClose, labelId }: PresenterProps) {
  const presenting = useStore(session.store);
  const { phase, failure, doc, state, presentation, since, listeners } = presenting;
  const [isEnding, setEnding] = useState(false);
  const content = useRef<HTMLDivElement>(null);
  // No button is pressed by mistake.
  useEffect(() => content.current?.focus(), []);

  usePresenterKeys(content, (action) => {
    if (!doc) return false;
    const steps = { prev: state.slide - 1, next: state.slide + 1, first: 0, last: doc.count - 1 };
    if (!(action in steps)) return false;
    session.goToSlide(steps[action as keyof typeof steps]);
    return true;
  });

  return (
    <div ref={content} tabIndex={-1} className={style.content}>
      <header className={style.bar}>
        <h2 id={labelId} className={text.clip} title={file.name}>
          <span className={text.hidden}>{translate('Presenting {name}', { name: file.name })}</span>
          <span aria-hidden="true" dir="auto">
            {file.name}
          </span>
        </h2>
        {phase === 'presenting' && <Elapsed since={since} />}
        {presentation?.live && (
          <span role="status" className={style.listeners}>
            {translate('{n} listening', { n: formatNumber(listeners) })}
          </span>
        )}
        <Button
          variant="secondary"
          aria-label={translate('Close the presenter view')}
          title={translate('Close (the talk carries on for 10 minutes)')}
          onClick={onClose}
        >
          {translate('Close')}
        </Button>
        <Button
          variant="danger"
          aria-label={translate('End the presentation')}
          title={translate('End')}
          onClick={() => setEnding(true)}
        >
          {translate('End')}
        </Button>
      </header>
      <div className={classes(style.stage, !doc && style.waiting)}>
        {doc ? (
          <SlideView
            doc={doc}
            index={state.slide}
            marks={state.marks[state.slide]}
            black={state.black}
            view={state.view}
            label={slideLabel(doc, state.slide)}
          />
        ) : phase === 'failed' ? (
          <Notice kind="error">{failure}</Notice>
        ) : (
          <Loading
            label={
              phase === 'preparing'
                ? translate('Getting the slides ready…')
                : translate('Opening the slides…')
            }
          />
        )}
      </div>
      {doc && <Steps doc={doc} slide={state.slide} onGo={session.goToSlide} />}
      {doc && (
        <aside className={style.side}>
          <ShareSection presenting={presenting} onInvited={() => void session.loadPeople()} />
          {slideDeckKinds.includes(file.kind) && <Notes note={presenting.notes[state.slide]} />}
        </aside>
      )}
      {isEnding && (
        <EndQuestion {...{ session, saveCopy }} onCancel={() => setEnding(false)} onEnded={onClose} />
      )}
    </div>
  );
}

/** What the speaker wrote under the slide. Nobody else sees it. */
function Notes({ note = '' }: { note: string | undefined }) {
  const words = note.trim();
  return (
    <section aria-label={translate('Notes')} className={style.notes}>
      <h3>{translate('Notes')}</h3>
      {words ? (
        <p dir="auto" className={style.note}>
          {words}
        </p>
      ) : (
        <p className={text.muted}>{translate('No notes for this slide.')}</p>
      )}
      <small>{translate('Animations, transitions and embedded video are not shown.')}</small>
    </section>
  );
}

const slideLabel = ({ count: total }: PdfPages, slide: number) =>
  translate('Slide {n} of {total}', { n: slide + 1, total });

type StepsProps = { doc: PdfPages; slide: number; onGo: (slide: number) => void };

function Steps({ doc, slide, onGo }: StepsProps) {
  const previous = useRef<HTMLButtonElement>(null);
  const next = useRef<HTMLButtonElement>(null);
  const isFirst = slide === 0;
  const isLast = slide >= doc.count - 1;
  // A button that has had its last press hands the focus to the other one.
  useLayoutEffect(() => {
    const { activeElement: used } = document;
    if (isLast && used === next.current) previous.current?.focus();
    if (isFirst && used === previous.current) next.current?.focus();
  }, [isFirst, isLast]);
  return (
    <nav className={style.steps}>
      <Button
        ref={previous}
        variant="secondary"
        size="lg"
        icon={<ChevronLeft />}
        disabled={isFirst}
        onClick={() => onGo(slide - 1)}
      >
        {translate('Previous')}
      </Button>
      <p role="status">{slideLabel(doc, slide)}</p>
      <Button ref={next} size="lg" disabled={isLast} onClick={() => onGo(slide + 1)}>
        {translate('Next')}
        <ChevronRight />
      </Button>
    </nav>
  );
}

function Elapsed({ since }: { since: number }) {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  return (
    <time role="timer" aria-label={translate('Time presenting')} className={style.elapsed}>
      {formatElapsed(now - since)}
    </time>
  );
}
