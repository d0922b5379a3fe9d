/*
 * Gives the speaker two aids beside the current slide: a preview of the one that follows, and the
 * notes for the one on show. Both derive from the slide index in the session's store, which counts
 * from 0, so they move along with each step.
 */
import type { CSSProperties } from 'react';
import { slideDeckKinds } from '#shared/vocabulary/presentations.ts';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { SlideView } from '#web/files/public/slides/slide-view.tsx';
import text from '#web/foundation/look/text.module.css';
import { useStorePart } from '#web/foundation/store.ts';
import { translate } from '#web/foundation/words.ts';
import type { PresentedFile } from './opening.ts';
import type { PresenterSession } from './presenter-session.ts';
import style from './speaker-aids.module.css';

type NextSlideProps = { session: PresenterSession; doc: PdfPages };

/** What comes, before anybody else sees it. */
export function NextSlide({ session, doc }: NextSlideProps) {
  // May point past the end. In a deck of 10 the last slide is 9, so this is 10, `isThere` is
  // false, and the heading says that the slides are over.
  const next = useStorePart(session.store, ({ state }) => state.slide + 1);
  // Marks are kept by slide index, so what was drawn on the coming slide earlier shows in the
  // preview too.
  const marks = useStorePart(session.store, ({ state }) => state.marks[state.slide + 1]);
  const isThere = next < doc.count;
  // The frame takes its shape from the first page, whatever the next one measures, and is 16 to 9
  // if there is no first page.
  const { w, h } = doc.at(0) ?? { w: 16, h: 9 };
  return (
    <section aria-label={translate('Next slide')} className={style.next}>
      <h3>{isThere ? translate('Next|slide') : translate('End of slides')}</h3>
      {isThere && (
        <div style={{ '--shape': w / h } as CSSProperties}>
          <SlideView
            doc={doc}
            index={next}
            marks={marks}
            label={translate('Next slide, {n} of {total}', { n: next + 1, total: doc.count })}
          />
        </div>
      )}
    </section>
  );
}

type NotesProps = { session: PresenterSession; file: PresentedFile };

/** What the speaker wrote under the slide. Nobody else sees it. */
export function Notes({ session, file }: NotesProps) {
  // A slide without an entry and one with nothing but blanks both become an empty string, which
  // shows the muted line instead of an empty paragraph.
  const note = useStorePart(session.store, ({ notes, state }) => notes[state.slide]?.trim() ?? '');
  return (
    <section aria-label={translate('Notes')} className={style.notes}>
      <h3>{translate('Notes')}</h3>
      {note ? (
        // Another slide's notes begin at their first word.
        <p key={note} dir="auto">
          {note}
        </p>
      ) : (
        <p className={text.muted}>{translate('No notes for this slide.')}</p>
      )}
      {slideDeckKinds.includes(file.kind) && (
        <small>{translate('Animations, transitions and embedded video are not shown.')}</small>
      )}
    </section>
  );
}
