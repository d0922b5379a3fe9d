/*
 * Runs the whole way of adding or changing a card with numbers in one drawer. `step` picks the
 * screen, and `go` moves on and clears the error. `takeFile` either updates the card by its saved
 * layout or opens the check step; either way `send` uploads the file before the card is written.
 * Typed lines take another path: a store on the device holds them until `saveTyped` writes the
 * card. These paths finish in `end`, which closes the drawer or shows the problem, while keeping a
 * copy leaves it open.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { ReportSheet } from '#shared/boards/reading/report-table.ts';
import type { BoardUpload, ReportData, ReportSnapshot } from '#shared/records/boards.ts';
import { kindFromName, splitFileName } from '#shared/vocabulary/files.ts';
import { ApiError } from '#web/foundation/api.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { useStore } from '#web/foundation/store.ts';
import { useAskToLeave } from '#web/foundation/ui/ask-to-leave.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { BegunEarlier } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { boardRequest } from '../board-client.ts';
import { dayText } from '../calendar-months.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import { AboutStep, VersionStep } from './about-steps.tsx';
import type { CardFields } from './card-fields.tsx';
import { CheckStep } from './check-step.tsx';
import { Foot, HostsOnlyStep, PickStep, UpdateStep } from './first-steps.tsx';
import style from './numbers.module.css';
import { PdfStep } from './pdf-step.tsx';
import { readReportFile } from './read-report-file.ts';
import {
  addReportCard,
  asReportCard,
  newCard,
  rereadBySavedLayout,
  updateReportCard,
  withOldLines,
} from './report-cards.ts';
import { TypeStep } from './type-step.tsx';
import { type TypedTable, tableToType, typedReport } from './typed-table.ts';

type Props = {
  store: BoardStore;
  boardKey: string;
  /** The card, or null for a new one. */
  id: string | null;
  /** One that was dropped on the board. */
  file?: File | undefined;
  onClose: () => void;
};

/** Lines that somebody types, with what the card says beside them. The device keeps them until they are on the board. */
type Typed = { table: TypedTable | null; fields: CardFields | null };
/**
 * Null, not an empty table, means that nothing was typed; `isTyped` rests on that.
 */
const NOTHING_TYPED: Typed = { table: null, fields: null };

/** What was read of a file; a PDF has no sheets and lies on the board as it is. */
type ReadFile = { file: File; sheets: readonly ReportSheet[]; first: number };

/**
 * The steps that show a file or an old version carry it with them, so they cannot be entered
 * without one. The others draw on the card and the typed lines.
 */
type Step =
  | { name: 'pick' | 'busy' | 'update' | 'about' | 'type' }
  | { name: 'check'; read: ReadFile }
  | { name: 'version'; version: ReportSnapshot };

/**
 * The same length that the title field allows; a longer file name is cut to it.
 */
const LONGEST_TITLE = 120;

const today = () => dayText(new Date());

/** Adds a card with numbers, or changes one. */
export function NumbersDialog({ store, boardKey, id, file: dropped, onClose }: Props) {
  const item = useBoardState(store, ({ items }) => (id === null ? undefined : items.get(id)));
  const isHost = useBoardState(store, ({ me }) => me?.role === 'host');
  const card = asReportCard(item);
  // The item is there and not deleted, yet gives no readable card: its numbers are kept from this
  // person.
  const isWithheld = item?.kind === 'report' && !item.deleted && card === null;
  // People who are not hosts may look at a card, so they start at About, and a file dropped for it
  // is not read.
  const byOthersOnly = card !== null && !isHost;
  // The key holds the person and the card, so that neither two people on one device nor two cards
  // mix their lines: "numbers.ann.new" is what Ann typed for a new card. State keeps one store for
  // the life of the dialog.
  const [kept] = useState(() =>
    unsentStore(`numbers.${store.getState().me?.personId}.${id ?? 'new'}`, NOTHING_TYPED),
  );
  const typed = useStore(kept);
  const isTyped = typed.table !== null || typed.fields !== null;
  // Set when the dialog opens and not when typing begins, so the notice about lines begun earlier
  // does not appear for what is typed now.
  const [wasTyped, setWasTyped] = useState(isTyped);
  // The order matters. A dropped file goes before a draft, which stays on the device, and a draft
  // goes before the usual start for the card.
  const first = (): Step => {
    if (byOthersOnly) return { name: 'about' };
    if (dropped) return { name: 'busy' };
    if (isTyped) return { name: 'type' };
    if (!card) return { name: 'pick' };
    return { name: card.data.source.kind === 'typed' ? 'type' : 'update' };
  };
  const [step, setStep] = useState(first);
  // The day starts as today even for an existing card, because new numbers are about to come.
  // Visibility comes from the card, then from the board's setting, then "members".
  const [fields, setFields] = useState<CardFields>({
    title: card?.data.title ?? '',
    asOf: today(),
    visibility: card?.data.visibility ?? store.getState().board?.reportsVisibility ?? 'members',
  });
  /** What stands beside the numbers of a file was written by hand. */
  const [isAboutChanged, setAboutChanged] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [isBusy, setBusy] = useState(false);
  // Made once from the card as it was at opening, so later changes to the card do not alter the
  // table in front of the person. Once something is typed, the typed table takes its place.
  const [untouched] = useState(() => tableToType(card?.data ?? null));
  const table = typed.table ?? untouched;
  const forgetTyped = () => {
    setWasTyped(false);
    kept.set(NOTHING_TYPED);
  };
  const upload = useUpload(boardKey);
  const toast = useToast();
  // Typed lines count as a change in any step, fields beside a file just in the check step. A
  // title taken from a file name does not count, as `setAboutChanged(true)` is called for edits by
  // hand alone.
  const { close, question } = useAskToLeave({
    isChanged: isTyped || (step.name === 'check' && isAboutChanged),
    text: isTyped
      ? translate('The numbers that you typed are lost.')
      : translate('What you chose or typed here is not saved yet.'),
    onLeave: () => {
      forgetTyped();
      onClose();
    },
  });

  const go = (next: Step) => {
    setError(null);
    setStep(next);
  };
  // Where Back leads. Unlike `first`, it looks at neither the draft nor the dropped file, or Back
  // from a failed file would lead to the busy step again.
  const start = (): Step => ({
    name: card ? (card.data.source.kind === 'typed' ? 'type' : 'update') : 'pick',
  });
  // Read at the moment of the call, as `me` can still be missing when the dialog opens.
  const personId = () => store.getState().me?.personId ?? null;
  /** Closes once it is done, or tells why it is not. */
  const end = (problem: string | null) => {
    setError(problem);
    if (problem === null) onClose();
  };
  const add = (data: ReportData) => end(addReportCard(store, data));
  const change = (data: Partial<ReportData>) => card && end(updateReportCard(store, card, data));

  // Runs one task with the busy flag set, and clears the flag on early returns and failures too.
  // An ApiError with a message is shown in its own words, anything else as `otherwise`. After
  // closing, the aborted upload fails as well, and `isOver` keeps that silent.
  const busily = async (work: () => Promise<void>, otherwise: string) => {
    setError(null);
    setBusy(true);
    try {
      await work();
    } catch (failure) {
      if (!upload.isOver()) setError((failure instanceof ApiError && failure.message) || otherwise);
    } finally {
      setBusy(false);
    }
  };
  /** The file goes up first, and what the server calls it into the card. */
  const send = (file: File, put: (sent: Pick<ReportData, 'fileId' | 'fileName'>) => void) =>
    busily(async () => {
      // A failure here is caught by the `busily` around it and does not reach `takeFile` when that
      // awaits `send`, so people read that sending failed and not that reading did.
      const { fileId, name } = await upload.send(file);
      // A dialog closed in the meantime must not change the board any more.
      if (!upload.isOver()) put({ fileId, fileName: name });
    }, translate('The file could not be sent. Try again.'));

  const takeFile = (file: File) =>
    busily(async () => {
      // "Budget.xlsx" gives "Budget" as the title of a new card.
      const stem = splitFileName(file.name).stem.slice(0, LONGEST_TITLE);
      if (kindFromName(file.name) === 'pdf') {
        setFields((old) => ({ ...old, title: card?.data.title ?? stem }));
        // A PDF is not read. Its empty list of sheets is the sign by which the check step picks
        // PdfStep.
        setStep({ name: 'check', read: { file, sheets: [], first: 0 } });
        return;
      }
      const sheets = await readReportFile(file);
      if (upload.isOver()) return;
      // This is also true for a list without any sheets, so such a file gets the same message.
      if (sheets.every(({ grid }) => grid.length === 0)) {
        setError(translate('We could not find any numbers in that file.'));
        return;
      }
      // With a card whose saved layout fits the file, the check step is skipped and the card is
      // changed as soon as the file is sent. No card or no fit gives a falsy value and leads to
      // the check.
      const update = card && rereadBySavedLayout(card, sheets, personId(), fields.asOf);
      if (update) {
        await send(file, (sent) => change({ ...update, ...sent }));
        return;
      }
      if (!card) setFields((old) => ({ ...old, title: stem }));
      // The sheet that the card used last time is opened first. If no name matches, the -1 becomes
      // 0, the first sheet.
      const named = sheets.findIndex(({ name }) => name === card?.data.layout?.sheet);
      setStep({ name: 'check', read: { file, sheets, first: Math.max(0, named) } });
    }, translate('We could not read that file. Export it again as Excel or CSV and try once more.'));

  // An effect event sees the current values without being a dependency, so the effect below runs
  // on mount alone and the file is not taken again at each render.
  const takeDropped = useEffectEvent(() => {
    if (dropped && !byOthersOnly) void takeFile(dropped);
  });
  useEffect(() => takeDropped(), []);

  const common = { card, fields, onFields: setFields, isBusy };
  const content = () => {
    // Stands before the switch because it holds in whatever step the dialog is, even if the
    // numbers are withheld while it is open.
    if (isWithheld) return <HostsOnlyStep onClose={onClose} />;
    switch (step.name) {
      case 'pick':
        return (
          <PickStep
            isBusy={isBusy}
            onFile={(file) => void takeFile(file)}
            onType={() => go({ name: 'type' })}
          />
        );
      case 'busy':
        // The message itself stands below the step, in the drawer's notice, so Back is all that is
        // needed here.
        return error ? (
          <Foot onBack={() => go(start())} />
        ) : (
          <>
            <Loading label={translate('Reading your file')} />
            <p className={style.centred}>{translate('One moment.')}</p>
          </>
        );
      case 'update':
        return (
          <UpdateStep
            {...common}
            onFile={(file) => void takeFile(file)}
            onAbout={() => go({ name: 'about' })}
            onKeep={keepCopy}
          />
        );
      // The card can vanish while this step or the next is open, for example when it is deleted;
      // nothing is drawn then.
      case 'about':
        return (
          card && (
            <AboutStep
              card={card}
              boardKey={boardKey}
              onBack={byOthersOnly ? undefined : () => go(start())}
              onKeep={isHost ? keepCopy : undefined}
              onOpen={(version) => go({ name: 'version', version })}
              onClose={onClose}
            />
          )
        );
      case 'version':
        return (
          card && <VersionStep card={card} version={step.version} onBack={() => go({ name: 'about' })} />
        );
      // Each callback writes the whole draft back, with the other half from `typed`, so that
      // editing the table does not drop the fields. Until a field is edited, those of the dialog
      // are shown.
      case 'type':
        return (
          <TypeStep
            {...common}
            fields={typed.fields ?? fields}
            onFields={(fields) => kept.set({ ...typed, fields })}
            table={table}
            onTable={(table) => kept.set({ ...typed, table })}
            begunEarlier={wasTyped && isTyped && <BegunEarlier onAfresh={forgetTyped} />}
            onLeave={() => go({ name: card ? 'about' : 'pick' })}
            onSave={saveTyped}
          />
        );
      case 'check': {
        const { file, sheets, first } = step.read;
        // Marks the fields as written by hand, which makes closing ask first.
        const changeAbout = (about: CardFields) => {
          setAboutChanged(true);
          setFields(about);
        };
        const check = { ...common, file, onFields: changeAbout, onBack: forgetFile };
        if (sheets.length === 0) {
          return (
            <PdfStep {...check} onPut={(data) => void send(file, (sent) => add({ ...data, ...sent }))} />
          );
        }
        return (
          <CheckStep
            {...check}
            sheets={sheets}
            firstSheet={first}
            personId={personId()}
            onPut={(data) =>
              void send(file, (sent) => {
                // Later parts win: the numbers over the defaults of a new card, and the id and
                // name that the server gave over both.
                if (card) change({ ...data, ...sent });
                else add({ ...newCard(fields), ...data, ...sent });
              })
            }
          />
        );
      }
      default:
        // Fails to compile when a step is added to the type but not handled here.
        throw step satisfies never;
    }
  };

  function saveTyped(): void {
    // The income lines of the card go in as well, since the typed table is turned into a whole
    // report again.
    const report = typedReport(table, card?.data.status?.income);
    const about = typed.fields ?? fields;
    if (!report) {
      setError(translate('Type at least one line name.'));
      return;
    }
    let problem: string | null;
    if (card) {
      // The old lines go into the history when the rows differ. Changing just the title or the day
      // would otherwise fill it with equal versions.
      const isSame = JSON.stringify(report.rows) === JSON.stringify(card.data.rows);
      const history = isSame ? card.data.history : withOldLines(card, personId());
      const title = about.title || card.data.title;
      // `title` comes after `about`, so that an emptied title falls back to the card's own.
      problem = updateReportCard(store, card, { ...report, ...about, title, history });
    } else {
      problem = addReportCard(store, { ...newCard(about), ...report, source: { kind: 'typed' } });
    }
    // The draft is forgotten once the board has taken it. After a refusal the lines stay on the
    // device and the drawer stays open.
    if (problem === null) forgetTyped();
    end(problem);
  }

  /** A new card was called like the file. */
  function forgetFile(): void {
    // The title is cleared so that it does not follow the person into typing. An existing card
    // keeps the fields, and with them the mark that they were changed.
    if (!card) {
      setFields((old) => ({ ...old, title: '' }));
      setAboutChanged(false);
    }
    go(start());
  }

  function keepCopy(): void {
    if (!card) return;
    const { kept, asOf, rows } = card.data;
    if (kept.length >= MOST_KEPT) {
      setError(translate('Twelve copies are kept already. Ask a host to remove one first.'));
      return;
    }
    // The newest copy goes first, with `asOf` for the day of the numbers and `at` for the moment
    // of copying.
    const copy = { asOf, at: new Date().toISOString(), by: personId(), rows };
    const problem = updateReportCard(store, card, { kept: [copy, ...kept] });
    setError(problem);
    if (problem === null) toast(translate('A copy of these numbers is kept.'));
  }

  // The steps with a wide table get more room; checking sheets takes the full size below, but a
  // PDF does not.
  const isWide = step.name === 'type' || step.name === 'version';
  return (
    <Drawer
      open
      wide={isWide}
      full={step.name === 'check' && step.read.sheets.length > 0}
      title={isWithheld ? translate('Add numbers to the board') : titleOf(step, card !== null)}
      onClose={close}
    >
      <div key={step.name} ref={focusFirst} className={style.step}>
        {content()}
      </div>
      {error && <Notice kind="error">{error}</Notice>}
      {question}
    </Drawer>
  );
}

/**
 * The message in `keepCopy` says this number as a word, so the two have to change together.
 */
const MOST_KEPT = 12;

/**
 * Reading a file shares the title of picking one, so the heading does not jump in between for a
 * new card.
 */
function titleOf(step: Step, isCard: boolean): string {
  switch (step.name) {
    case 'check':
      return translate('Check it looks right');
    case 'update':
      return translate('Update numbers');
    case 'about':
      return translate('About this card');
    case 'version':
      return translate('Numbers as of {date}', { date: step.version.asOf });
    case 'type':
      return isCard ? translate('Change the numbers') : translate('Type the numbers');
    case 'pick':
    case 'busy':
      return translate('Add numbers to the board');
    default:
      throw step satisfies never;
  }
}

/** A new step begins at its first control. */
function focusFirst(step: HTMLElement | null): void {
  // The element is keyed by the step's name, so each new step mounts afresh and calls this again.
  // Being declared outside the component, it stays the same function between renders; a new one
  // each time would pull the focus back while somebody types. React may also call it with null.
  step?.querySelector<HTMLElement>('button:enabled, input:enabled, select:enabled')?.focus();
}

/** A file that was sent already is not sent again when its card was refused. Closing the dialog ends the sending. */
function useUpload(boardKey: string) {
  const ending = useRef(new AbortController());
  const sent = useRef<{ file: File; answer: BoardUpload }>(null);
  useEffect(() => {
    // Each mount gets its own controller. In strict mode React runs the cleanup once right after
    // mounting, and a reused controller would then be aborted from the start.
    const controller = new AbortController();
    ending.current = controller;
    return () => controller.abort();
  }, []);
  return {
    isOver: () => ending.current.signal.aborted,
    send: async (file: File): Promise<BoardUpload> => {
      // Compared by object and not by name: a retry with the same File uses the first answer,
      // while choosing a file again gives a new object and sends it.
      if (sent.current?.file === file) return sent.current.answer;
      // Headers cannot carry every character of a file name, hence the encoding.
      const answer = await boardRequest<BoardUpload>(boardKey, '/files?kind=report', {
        raw: file,
        headers: { 'X-File-Name': encodeURIComponent(file.name) },
        signal: ending.current.signal,
      });
      // Remembered after the answer has come, so a failed sending is tried again in full.
      sent.current = { file, answer };
      return answer;
    },
  };
}
