/*
 * Draws the row of buttons that a narrow screen shows in place of the side column, and the sheet
 * that opens from it. Both read one table, panels(), by the same names. Neither holds which sheet
 * is open: a press goes out through onOpen, and the owner mounts the sheet and takes it away again
 * when onClose or onLeave is called. What a sheet shows comes straight from the session and its
 * audience, so it stays current while it is open.
 */
import {
  GalleryHorizontalEnd,
  Hand,
  Link,
  type LucideIcon,
  MessageCircle,
  NotebookText,
  Presentation,
  UserPlus,
  X,
} from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef } from 'react';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { useKeyboardInset } from '#web/foundation/host/keyboard-inset.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { useStorePart } from '#web/foundation/store.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { ChatBox } from '../audience/chat-box.tsx';
import { MarkedSlidesBox } from '../audience/marked-slides-box.tsx';
import { PeopleBox } from '../audience/people-box.tsx';
import { InvitePanel } from '../inviting/invite-panel.tsx';
import { useVerticalDrag } from '../tools/use-vertical-drag.ts';
import type { PresentedFile } from './opening.ts';
import style from './panels.module.css';
import type { PresenterSession } from './presenter-session.ts';
import { ShareSection } from './share-section.tsx';
import { NextSlide, Notes } from './speaker-aids.tsx';

/**
 * Ties the table, the button ids and the switch in contentOf together. The compiler asks for a
 * case there for a new name; a row in the table has to be added by hand, or there is neither a
 * button nor a title for it.
 */
export type PanelName = 'invite' | 'share' | 'notes' | 'next' | 'hands' | 'chat' | 'marked';

type Panel = {
  name: PanelName;
  title: string;
  Icon: LucideIcon;
  /** There is nothing in it where nobody can follow. */
  needsPresentation?: boolean;
};

/**
 * A function and no constant, so that the words are looked up when it is drawn and not once when
 * the module loads. The order here is the order of the buttons.
 */
const panels = (): readonly Panel[] => [
  { name: 'invite', title: translate('Invite people'), Icon: UserPlus, needsPresentation: true },
  { name: 'share', title: translate('Share the code and link'), Icon: Link },
  { name: 'notes', title: translate('Notes'), Icon: NotebookText },
  { name: 'next', title: translate('Next slide'), Icon: GalleryHorizontalEnd },
  { name: 'hands', title: translate('People'), Icon: Hand, needsPresentation: true },
  { name: 'chat', title: translate('Chat'), Icon: MessageCircle, needsPresentation: true },
  { name: 'marked', title: translate('Marked-up slides'), Icon: Presentation, needsPresentation: true },
];

/**
 * The sheet has no ref to its button, so the id is the only tie between them. The row may
 * therefore stand in the page once at a time.
 */
const buttonId = (name: PanelName) => `presenter-panel-${name}`;

/** Whoever leaves a sheet goes on at the button that opened it. */
export const focusPanelButton = (name: PanelName): void => document.getElementById(buttonId(name))?.focus();

type PanelButtonsProps = {
  session: PresenterSession;
  /**
   * Used only to tell assistive technology which button is expanded; null when no sheet is open.
   */
  open: PanelName | null;
  onOpen: (name: PanelName) => void;
};

/** On a narrow screen, what stands beside the slide elsewhere. */
export function PanelButtons({ session, open, onOpen }: PanelButtonsProps) {
  // Without a presentation, only sharing, notes and the next slide stay in the row. That is also
  // so when it ends on the server while the page is open.
  const hasPresentation = useStorePart(session.store, ({ presentation }) => presentation !== null);
  // Counts requests and not people: somebody with a raised hand who also wants a copy adds 2, so
  // with one more raised hand the button shows 3.
  const waiting = useStorePart(session.audience.store, ({ viewers }) =>
    viewers.reduce((sum, { hand, wantsCopy }) => sum + Number(hand) + Number(wantsCopy), 0),
  );
  const unread = useStorePart(session.audience.store, ({ unread }) => unread);
  // A panel that is not in here falls back to a count of 0 and its plain title.
  const counts: { [Name in PanelName]?: { n: number; label: string } } = {
    hands: { n: waiting, label: translate('People, {n}', { n: waiting }) },
    chat: { n: unread, label: translate('Chat, {n} new', { n: unread }) },
  };
  return (
    <div role="group" aria-label={translate('Panels')} className={style.buttons}>
      {panels()
        .filter(({ needsPresentation }) => hasPresentation || !needsPresentation)
        .map(({ name, title, Icon }) => {
          // With three unread lines, chat gets n = 3 and the label that names the number. The
          // badge itself is hidden from screen readers, since the label already says it.
          const { n = 0, label = title } = counts[name] ?? {};
          return (
            <button
              key={name}
              type="button"
              id={buttonId(name)}
              aria-label={n > 0 ? label : title}
              title={title}
              aria-expanded={open === name}
              onClick={() => onOpen(name)}
            >
              <Icon />
              {n > 0 && (
                <span aria-hidden="true" className={classes(controls.count, style.count)}>
                  {n}
                </span>
              )}
            </button>
          );
        })}
    </div>
  );
}

type PanelSheetProps = {
  session: PresenterSession;
  file: PresentedFile;
  doc: PdfPages;
  name: PanelName;
  /** With the focus back at the button. */
  onClose: () => void;
  /** Somebody pressed beside it. */
  onLeave: () => void;
};

/**
 * Has no closed state of its own: it is mounted while open. Its owner keys it by name, so another
 * panel is a new sheet, and the focus is placed again.
 */
export function PanelSheet({ session, file, doc, name, onClose, onLeave }: PanelSheetProps) {
  const titleId = useId();
  const sheet = useRef<HTMLElement>(null);
  const covered = useKeyboardInset();
  // The handlers go on the head alone, so that dragging in the body does not close the sheet. An
  // upward drag does nothing.
  const drag = useVerticalDrag((way) => way === 'down' && onClose());
  // The invitation puts it into its search box by itself.
  useEffect(() => {
    // Effects of children run before this one, so a field that has already taken the focus keeps
    // it. Otherwise the section takes it, which its tabIndex of -1 allows, and Escape is then
    // heard by onKeyDown.
    const { current } = sheet;
    if (current && !current.contains(document.activeElement)) current.focus();
  }, []);
  const title = panels().find((panel) => panel.name === name)?.title;
  const onKeyDown = (event: KeyboardEvent) => {
    // While text is being composed, Escape belongs to the input method; and a press that something
    // inside has already used must not close the sheet as well.
    if (event.key !== 'Escape' || event.defaultPrevented || event.nativeEvent.isComposing) return;
    // The press still bubbles. This mark is how a handler further out can tell that it was used.
    event.preventDefault();
    onClose();
  };
  return (
    <div
      className={style.surround}
      style={{ paddingBlockEnd: covered }}
      onPointerDown={(event) => {
        // Presses inside the sheet bubble up to here too. Only one on the surround itself has both
        // targets equal; without the check, any touch in the sheet would close it.
        if (event.target === event.currentTarget) onLeave();
      }}
    >
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- how one leaves it */}
      <section
        ref={sheet}
        role="dialog"
        aria-labelledby={titleId}
        tabIndex={-1}
        className={style.sheet}
        onKeyDown={onKeyDown}
      >
        <div {...drag} className={style.head}>
          <i aria-hidden="true" />
          <h2 id={titleId}>{title}</h2>
          <IconButton
            label={translate('Close')}
            icon={<X />}
            onPointerDown={(event) => event.stopPropagation()}
            onClick={onClose}
          />
        </div>
        <div className={style.body}>{contentOf(name, { session, file, doc, onClose })}</div>
      </section>
    </div>
  );
}

function contentOf(
  name: PanelName,
  { session, file, doc, onClose }: Pick<PanelSheetProps, 'session' | 'file' | 'doc' | 'onClose'>,
): ReactNode {
  switch (name) {
    case 'invite':
      return (
        <section aria-label={translate('Invite')}>
          <Inviting session={session} onClose={onClose} />
        </section>
      );
    case 'share':
      return <ShareSection session={session} />;
    case 'notes':
      return <Notes session={session} file={file} />;
    case 'next':
      return <NextOrLast session={session} doc={doc} />;
    case 'hands':
      return <PeopleBox session={session} />;
    case 'chat':
      return <ChatBox session={session} />;
    case 'marked':
      return <MarkedSlidesBox session={session} />;
    default:
      // With every name handled above, the type here is `never`, so a new name without a case
      // fails the type check.
      return name satisfies never;
  }
}

function Inviting({ session, onClose }: Pick<PanelSheetProps, 'session' | 'onClose'>) {
  const id = useStorePart(session.store, ({ presentation }) => presentation?.id);
  // The presentation can end while the sheet is open; then there is nothing left to invite to.
  if (id === undefined) return null;
  // Loading the people at once shows the invited ones without waiting for the session's next look.
  return (
    <InvitePanel presentationId={id} onInvited={() => void session.audience.loadPeople()} onClose={onClose} />
  );
}

function NextOrLast({ session, doc }: Pick<PanelSheetProps, 'session' | 'doc'>) {
  // Slides count from 0: with four slides, 3 is the last one.
  const isLast = useStorePart(session.store, ({ state }) => state.slide >= doc.count - 1);
  return isLast ? <p>{translate('This is the last slide.')}</p> : <NextSlide session={session} doc={doc} />;
}
