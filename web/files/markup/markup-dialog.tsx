/*
 * Opens a PDF or a picture for drawing, keeps the drawing until it is saved or given up, and hands
 * the marked-up copy to the caller. The dialog owns the drawing, because leaving has to look at
 * it; the editor inside changes it through functions from the old drawing to the next. The pages
 * are built outside React by the page stack, and their layers of marks get there through portals.
 * Opening takes time, so undo, redo and saving wait for `opened`.
 */
import { Redo2, Undo2 } from 'lucide-react';
import { type KeyboardEvent, useEffect, useId, useMemo, useRef, useState } from 'react';
// oxlint-disable-next-line no-restricted-imports -- the pages of a file have elements of their own
import { createPortal } from 'react-dom';
import { useAskBeforeLeaving } from '#web/foundation/device/ask-before-leaving.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { failureText } from '../failure-text.ts';
import { createPageStack, type PageStack } from '../pages/page-stack.ts';
import { markPalette } from '../public/pages/marks.ts';
import { BLANK, type Drawing, finishNote, type Mark, redo, undo } from './drawing.ts';
import style from './markup.module.css';
import { type MarkupInput, type OpenedInput, openMarkupInput } from './markup-input.ts';
import { MarkupPage } from './markup-page.tsx';
import { MarkupToolbar } from './markup-toolbar.tsx';
import type { Pencil } from './tools.ts';

type MarkupDialogProps = {
  input: MarkupInput;
  /** Takes the marked-up copy. */
  onSave: (copy: File) => Promise<void>;
  onClose: () => void;
};

const FIRST_PENCIL: Pencil = { tool: 'pen', color: markPalette[1]?.value ?? '', pixels: 4 };
/**
 * One shared list: a new empty array at every render would make the memoized pages without marks
 * render again.
 */
const NOTHING: readonly Mark[] = [];

/** Drawing and writing on a copy of a PDF or a picture. */
export function MarkupDialog({ input, onSave, onClose }: MarkupDialogProps) {
  const labelId = useId();
  const [drawing, setDrawing] = useState(BLANK);
  const [isLeaving, setLeaving] = useState(false);
  const [isSaving, setSaving] = useState(false);
  // The note being typed is finished first, so that it counts as something to lose. Without marks
  // the dialog closes unasked; during a save it stays open.
  const leave = () => {
    const finished = finishNote(drawing);
    setDrawing(finished);
    if (isSaving) return;
    if (finished.marks.length === 0) onClose();
    else setLeaving(true);
  };
  // Looks at the drawing as it would be with the typed note in it, so words that are not in the
  // list yet count too.
  useAskBeforeLeaving(finishNote(drawing).marks.length > 0);
  return (
    <Modal open onDismiss={leave} labelledBy={labelId} className={style.dialog}>
      <span id={labelId} hidden>
        {translate('Mark up {name}', { name: input.name })}
      </span>
      <Editor {...{ input, onSave, onClose, drawing, setDrawing, isSaving, setSaving }} onCancel={leave} />
      <ConfirmDialog
        open={isLeaving}
        title={translate('Leave without saving?')}
        text={translate('Your marks will be lost.')}
        confirmLabel={translate('Leave')}
        danger
        onConfirm={onClose}
        onCancel={() => setLeaving(false)}
      />
    </Modal>
  );
}

type EditorProps = MarkupDialogProps & {
  drawing: Drawing;
  /**
   * Takes steps, not finished drawings: each one starts from the newest drawing, so several in one
   * event build on each other.
   */
  setDrawing: (step: (drawing: Drawing) => Drawing) => void;
  isSaving: boolean;
  setSaving: (isSaving: boolean) => void;
  onCancel: () => void;
};

function Editor({ input, onSave, onClose, onCancel, ...state }: EditorProps) {
  const { drawing, setDrawing, isSaving, setSaving } = state;
  const [pencil, setPencil] = useState(FIRST_PENCIL);
  const [saveError, setSaveError] = useState('');
  const { host, opened, error } = useOpened(input);
  // Kept in state only for its identity. The pages change the set in place, without a render, and
  // share it so that two fingers on two different pages still count as a pinch.
  const [touches] = useState(() => new Set<number>());
  const isReady = opened !== undefined && !isSaving;
  // Typing changes `note` but not `marks`, so the lists per page stay the same ones meanwhile.
  // Grouping keeps the order, and with it what lies on top.
  const byPage = useMemo(() => Map.groupBy(drawing.marks, ({ page }) => page), [drawing.marks]);

  async function save() {
    // Takes the note that is still being typed into the copy, without touching the state.
    const { marks } = finishNote(drawing);
    if (!opened || marks.length === 0) {
      onClose();
      return;
    }
    setSaving(true);
    setSaveError('');
    try {
      // Writing the copy and handing it over share one `try`: if either fails, the dialog stays
      // open with the marks, and saving can be tried again.
      await onSave(await opened.input.save(marks));
      onClose();
    } catch (failure) {
      setSaveError(failureText(failure, translate('The marked-up copy could not be saved.')));
      setSaving(false);
    }
  }
  function onKeyDown(event: KeyboardEvent) {
    // With Shift held the key arrives as "Z", hence the lower case.
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'z' || !isReady) return;
    event.preventDefault();
    setDrawing((now) => {
      const way = event.shiftKey ? redo : undo;
      // The length has to be checked: `undo` with no earlier list would still put the present one
      // into `redo`, a step that changes nothing.
      return (event.shiftKey ? now.redo : now.undo).length > 0 ? way(now) : now;
    });
  }
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- the keys of the whole dialog
    <div className={style.frame} onKeyDown={onKeyDown}>
      <header>
        <Button variant="ghost" disabled={isSaving} onClick={onCancel}>
          {translate('Cancel')}
        </Button>
        <h2 className={text.clip} dir="auto" title={input.name}>
          {input.name}
        </h2>
        <IconButton
          label={translate('Undo')}
          icon={<Undo2 className="icon-flip" />}
          disabled={!isReady || drawing.undo.length === 0}
          onClick={() => setDrawing(undo)}
        />
        <IconButton
          label={translate('Redo')}
          icon={<Redo2 className="icon-flip" />}
          disabled={!isReady || drawing.redo.length === 0}
          onClick={() => setDrawing(redo)}
        />
        <Button disabled={!isReady} busy={isSaving} onClick={() => void save()}>
          {isSaving ? translate('Saving…') : translate('Done|button')}
        </Button>
      </header>
      {saveError && <Notice kind="error">{saveError}</Notice>}
      <div className={style.stage}>
        <div
          ref={host}
          role="region"
          // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls by keys
          tabIndex={0}
          aria-label={input.kind === 'pdf' ? translate('Pages') : translate('Picture')}
        />
        {!opened && (
          <div className={style.waiting}>{error ? <Notice kind="error">{error}</Notice> : <Spinner />}</div>
        )}
        {opened?.pages.map((element, page) => {
          // The stack's elements and the sources are matched by their position, which is also the
          // page number in the marks.
          const source = opened.input.sources[page];
          if (!source) return null;
          return createPortal(
            <MarkupPage
              {...{ page, source, pencil, touches }}
              marks={byPage.get(page) ?? NOTHING}
              note={drawing.note?.page === page ? drawing.note : null}
              draw={setDrawing}
              stack={opened.stack}
            />,
            element,
            String(page),
          );
        })}
      </div>
      <MarkupToolbar
        pencil={pencil}
        onChange={(next) => {
          setPencil(next);
          // Another tool ends the typing. With the same tool, a new colour goes to the open note
          // at once, and becomes a step only when the note is finished.
          if (next.tool !== pencil.tool) setDrawing(finishNote);
          else setDrawing((now) => (now.note ? { ...now, note: { ...now.note, color: next.color } } : now));
        }}
      />
    </div>
  );
}

/** All of a picture is in sight, unless it is as long as a roll of paper. */
function widthInSight({ clientHeight }: HTMLElement, { sources: [picture] }: OpenedInput): number {
  const { w = 1, h = 1 } = picture ?? {};
  // A picture of 1600 × 1200 in a stage 824 high gets 800 × 1600 / 1200, about 1067 wide. One of
  // 800 × 8000 would get 80, so it is raised to 480 and has to be scrolled.
  return Math.min(1400, Math.max(480, ((clientHeight - 24) * w) / h));
}

type Opened = { input: OpenedInput; stack: PageStack; pages: readonly HTMLElement[] };

/** The file's pages in their place, for as long as the dialog is there. */
function useOpened(input: MarkupInput) {
  const host = useRef<HTMLDivElement>(null);
  const [opened, setOpened] = useState<Opened>();
  const [error, setError] = useState('');
  // The cleanup may run before or after the file is open. `hasLeft` covers the first case, `close`
  // the second.
  useEffect(() => {
    let close: (() => void) | undefined;
    let hasLeft = false;
    async function open() {
      const file = await openMarkupInput(input);
      // Set before the stack is built, so the cleanup can close the file even if building fails.
      close = file.close;
      if (hasLeft || !host.current) {
        close();
        return;
      }
      const pages: HTMLElement[] = [];
      const isPdf = input.kind === 'pdf';
      const stack = createPageStack(host.current, file.sources, {
        label: (n, total) => (isPdf ? translate('Page {n} of {total}', { n, total }) : input.name),
        maxWidth: isPdf ? 900 : widthInSight(host.current, file),
        overlay: (page) => pages.push(page),
      });
      // From here on the stack goes too, and before the file, since it draws from the file's
      // sources.
      close = () => {
        stack.destroy();
        file.close();
      };
      setOpened({ input: file, stack, pages });
    }
    open().catch((failure: unknown) => {
      setError(failureText(failure, translate('This file could not be opened.')));
    });
    return () => {
      hasLeft = true;
      close?.();
    };
  }, [input]);
  return { host, opened, error };
}
