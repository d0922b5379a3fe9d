/*
 * Opens a session for the file and builds the presenter's desk around it. The outermost component
 * holds the grid, panel and ring states, because dismissing the dialog has to close these one at a
 * time before the desk itself. Inside, one component turns keys and buttons into calls on the
 * session, and the smaller parts each read what they need from its store. Until the store has a
 * document, only the opening notice stands where the slide will be. Leaving unmounts the desk and
 * releases the session, which by itself does not end the presentation for the others.
 */
import { useEffect, useEffectEvent, useId, useRef, useState } from 'react';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { SlideGrid } from '#web/files/public/slides/slide-grid.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { useMediaQuery } from '#web/foundation/look/media-query.ts';
import { useStorePart } from '#web/foundation/store.ts';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { useKeptFocus } from '#web/foundation/ui/use-kept-focus.ts';
import { translate } from '#web/foundation/words.ts';
import { SibboNotice } from '#web/meetings/public/sibbo-notice.tsx';
import { ChatBox, UnseenLine } from '../audience/chat-box.tsx';
import { MarkedSlidesBox } from '../audience/marked-slides-box.tsx';
import { PeopleBox } from '../audience/people-box.tsx';
import { type PresentedSibbo, usePresentedSibbo } from '../audience/use-sibbo.ts';
import { InviteTeamButton } from '../inviting/invite-panel.tsx';
import { useTv } from '../second-screen/use-tv.tsx';
import { Stage } from '../stage/stage.tsx';
import { FIRST_INK, type OpenRing, ToolsBar } from '../tools/tools-bar.tsx';
import { copyMarks, EndedQuestion, EndQuestion } from './end-question.tsx';
import type { PresentedFile } from './opening.ts';
import { focusPanelButton, PanelButtons, type PanelName, PanelSheet } from './panels.tsx';
import style from './presenter-dialog.module.css';
import { openPresenterSession, type PresenterSession } from './presenter-session.ts';
import { ShareSection } from './share-section.tsx';
import { NextSlide, Notes } from './speaker-aids.tsx';
import { Steps } from './steps.tsx';
import { TopBar } from './top-bar.tsx';
import { usePresenterKeys } from './use-presenter-keys.ts';

/** Beside the slide there is no room for anything. The style sheets know it too. */
const narrowPresenterQuery = '(max-width: 700px), (max-height: 500px) and (orientation: landscape)';

type PresenterDialogProps = {
  file: PresentedFile;
  /** Takes a copy that somebody drew on where it belongs. */
  saveCopy: (copy: File) => Promise<void>;
  /**
   * Also called when the session reports that it is over, and after the questions about ending are
   * settled.
   */
  onClose: () => void;
};

/** The presenter's desk: the slide that everybody sees, and around it what only the presenter does. */
export function PresenterDialog({ file, saveCopy, onClose }: PresenterDialogProps) {
  const labelId = useId();
  // Null in the first render, because the session is opened in an effect. The dialog stands empty
  // until then.
  const session = useSession(file, onClose);
  const isNarrow = useMediaQuery(narrowPresenterQuery);
  // This and the two states below live here and not in Presenter, since leave() has to know what
  // is open.
  const [isGrid, setGrid] = useState(false);
  const [panel, setPanel] = useState<PanelName | null>(null);
  const [ring, setRing] = useState<OpenRing>(null);
  // Its buttons are gone, and what it shows stands beside the slide.
  if (panel && !isNarrow) setPanel(null);

  const closePanel = () => {
    // The focus moves while the sheet is still there. If the sheet went first, the element with
    // the focus would be removed and the keyboard user would lose their place.
    if (panel) focusPanelButton(panel);
    setPanel(null);
  };
  /** One thing after the other, and the dialog itself last. */
  function leave(): void {
    // With a ring, a sheet and the grid all open, four dismissals are needed: ring, sheet, grid,
    // and then the dialog.
    if (ring) setRing(null);
    else if (panel) closePanel();
    else if (isGrid) setGrid(false);
    else onClose();
  }
  return (
    <Modal open theme="evening" onDismiss={leave} labelledBy={labelId} className={style.presenter}>
      {session && (
        <Presenter
          {...{ file, session, saveCopy, onClose, labelId, isNarrow, isGrid, panel, closePanel, ring }}
          onGrid={setGrid}
          onPanel={setPanel}
          onRing={setRing}
        />
      )}
    </Modal>
  );
}

/**
 * Takes the file apart so that the effect depends on its three values. A new object with the same
 * values keeps the running session; a changed value releases it and opens another.
 */
function useSession({ id, name, kind }: PresentedFile, onClose: () => void): PresenterSession | null {
  const toast = useToast();
  const [session, setSession] = useState<PresenterSession | null>(null);
  // The session outlives many renders. As an effect event this reaches the newest toast and
  // onClose without being a dependency, which would reopen the session whenever the caller passes
  // a new function.
  const onOver = useEffectEvent((message: string) => {
    toast(message);
    onClose();
  });
  const say = useEffectEvent(toast);
  useEffect(() => {
    // Returns at once, while the slides are still being fetched. Its store starts in the phase
    // `opening` and fills up later, so it can be handed on immediately.
    const opened = openPresenterSession(
      { id, name, kind },
      { onOver: (message) => onOver(message), say: (...news) => say(...news) },
    );
    setSession(opened);
    // Aborts an opening that is still under way, and stops the timers and the room.
    return opened.release;
  }, [id, name, kind]);
  return session;
}

/**
 * The session is not null here, as this is mounted only once there is one.
 */
type PresenterProps = PresenterDialogProps & {
  session: PresenterSession;
  labelId: string;
  isNarrow: boolean;
  isGrid: boolean;
  onGrid: (isGrid: boolean) => void;
  panel: PanelName | null;
  onPanel: (panel: PanelName | null) => void;
  closePanel: () => void;
  ring: OpenRing;
  onRing: (ring: OpenRing) => void;
};

function Presenter(props: PresenterProps) {
  const { file, session, saveCopy, onClose, labelId, isNarrow, isGrid, onGrid, panel, onPanel } = props;
  // Asked once for both the top bar and the notice below it, so that the two agree.
  const sibbo = usePresentedSibbo(session);
  // Set together with the phase `presenting`. Until then there are no slides to move, no side
  // column and no sheets.
  const doc = useStorePart(session.store, ({ doc }) => doc);
  // Kept above the stage, which unmounts while the grid is open; the chosen ink would be lost with
  // it.
  const [ink, setInk] = useState(FIRST_INK);
  // For the presenter's own wish to end. When it ended from elsewhere, the session's
  // `endedBecause` says so, and EndedQuestion stands ready below all the time.
  const [isEnding, setEnding] = useState(false);
  const content = useRef<HTMLDivElement>(null);
  // One call whose parts go to three places: its note in the footer, its help over the desk, and
  // `show` behind the tools.
  const tv = useTv(session, file.id);
  const copying = useAction(() => copyMarks(session, saveCopy));
  // No button is pressed by mistake.
  useKeptFocus(content);

  // Answers whether the key had work here. It is false before there are slides, and for Escape.
  usePresenterKeys(content, (action) => {
    if (!doc) return false;
    // Read from the store at the press and not from the last render. Two quick presses on slide 2
    // thus lead to 3 and then 4, even if nothing was drawn in between.
    const { slide, black } = session.store.get().state;
    // The functions need no limits of their own, since goToSlide clamps: `prev` on slide 0 asks
    // for -1, gets 0, and sends nothing because the slide is the same.
    const work = {
      prev: () => session.goToSlide(slide - 1),
      next: () => session.goToSlide(slide + 1),
      first: () => session.goToSlide(0),
      last: () => session.goToSlide(doc.count - 1),
      black: () => session.present({ t: 'black', on: !black }),
      grid: () => onGrid(!isGrid),
      // The dialog around closes what is open.
      escape: null,
    }[action];
    work?.();
    // Compares with null, because the functions themselves return nothing that tells.
    return work !== null;
  });

  return (
    <div ref={content} tabIndex={-1} className={classes(style.content, isNarrow && style.narrow)}>
      <TopBar {...{ session, sibbo, labelId, onClose }} name={file.name} onEnd={() => setEnding(true)} />
      <Assistant {...sibbo} session={session} />
      <div className={classes(style.stage, !doc && style.waiting, isGrid && style.grid)}>
        {!doc ? (
          <Opening session={session} />
        ) : isGrid ? (
          <Grid {...{ session, doc }} onPicked={() => onGrid(false)} />
        ) : (
          <Stage {...{ session, doc, ink }} />
        )}
      </div>
      {doc && !isNarrow && <Side {...{ session, doc, file }} />}
      <footer className={style.foot}>
        {tv.note}
        {doc && isNarrow && !isGrid && <PanelButtons session={session} open={panel} onOpen={onPanel} />}
        <Steps session={session} doc={doc} />
        <ToolsBar
          {...{ session, ink, isGrid, onGrid }}
          ring={props.ring}
          onRing={props.onRing}
          onInk={setInk}
          onTv={tv.show}
          copying={{ isCopying: copying.isPending, copy: () => copying.mutate() }}
        />
      </footer>
      {doc && panel && (
        <PanelSheet
          key={panel}
          {...{ session, file, doc }}
          name={panel}
          onClose={props.closePanel}
          onLeave={() => onPanel(null)}
        />
      )}
      {tv.help}
      {isEnding && (
        <EndQuestion {...{ session, saveCopy }} onCancel={() => setEnding(false)} onEnded={onClose} />
      )}
      <EndedQuestion {...{ session, saveCopy }} onLeave={onClose} />
    </div>
  );
}

/** Until there are slides. */
function Opening({ session }: { session: PresenterSession }) {
  // `preparing` stays set while the finished slides are fetched, so its label remains until they
  // show. The other label is for files that need no waiting on the server.
  const phase = useStorePart(session.store, ({ phase }) => phase);
  const failure = useStorePart(session.store, ({ failure }) => failure);
  if (phase === 'failed') return <Notice kind="error">{failure}</Notice>;
  return (
    <Loading
      label={
        phase === 'preparing' ? translate('Getting the slides ready…') : translate('Opening the slides…')
      }
    />
  );
}

type GridProps = { session: PresenterSession; doc: PdfPages; onPicked: () => void };

function Grid({ session, doc, onPicked }: GridProps) {
  // Follows the store, so the grid also marks the right slide when the keys move it.
  const slide = useStorePart(session.store, ({ state }) => state.slide);
  return (
    <SlideGrid
      doc={doc}
      current={slide}
      onPick={(picked) => {
        // The slide changes before the grid closes, so the stage comes up on the picked one.
        // Picking the current slide sends nothing and just closes the grid.
        session.goToSlide(picked);
        onPicked();
      }}
    />
  );
}

type SideProps = { session: PresenterSession; doc: PdfPages; file: PresentedFile };

/** What the speaker needs stays in sight; the rest scrolls. */
function Side({ session, doc, file }: SideProps) {
  // Undefined when sharing failed or the presentation has ended. The share section stays, as it
  // can still be drawn without one, while everything about people goes.
  const presentationId = useStorePart(session.store, ({ presentation }) => presentation?.id);
  // A presentation can exist without a room, either because the server gave no live access or
  // because the line was lost. The chat waits for the room itself.
  const isJoined = useStorePart(session.store, ({ room }) => room === 'joined');
  return (
    <aside className={style.side}>
      <div className={style.aids}>
        <NextSlide session={session} doc={doc} />
        <Notes session={session} file={file} />
      </div>
      <div className={style.audience}>
        <ShareSection session={session}>
          {presentationId !== undefined && (
            <InviteTeamButton
              presentationId={presentationId}
              onInvited={() => void session.audience.loadPeople()}
            />
          )}
        </ShareSection>
        {presentationId !== undefined && <PeopleBox session={session} />}
        {presentationId !== undefined && isJoined && <ChatBox session={session} />}
        {presentationId !== undefined && <MarkedSlidesBox session={session} />}
      </div>
      <UnseenLine session={session} />
    </aside>
  );
}

/** Everybody has to know that it takes notes, the presenter too. */
function Assistant({
  sibbo,
  status,
  note: otherNote,
  session,
}: PresentedSibbo & { session: PresenterSession }) {
  const isSilent = useStorePart(session.audience.store, ({ micIsOn }) => !micIsOn);
  // The order matters: with the microphone off the status can still be `listening`, and the second
  // text would then claim that something is heard. A status that is neither listening nor failed
  // keeps the note it came with.
  const note =
    status === 'listening' && isSilent
      ? translate('Your sound is off, so Sibbo hears nothing of what you say.')
      : status === 'listening'
        ? translate(
            'Sibbo is listening through this device. Keep Halvo Varno open until you finish presenting.',
          )
        : status === 'failed'
          ? translate('Sibbo could not listen on this device. Remove Sibbo and add it again.')
          : otherNote;
  // The note is worked out either way, but without `sibbo` nothing is drawn.
  return (
    sibbo && (
      <div className={style.notice}>
        <SibboNotice state={sibbo.state} placed="presenter" note={note} />
      </div>
    )
  );
}
