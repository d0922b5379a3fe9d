/*
 * Shows a translation in place of what somebody wrote once one has come, and the written text
 * until then. `TranslatedText` looks up the stored result and decides between the two;
 * `Translated` lays out both and remembers for itself whether the original is unfolded. Nothing
 * here asks for a translation: a screen does that with `useTranslations`, and `of` is what the
 * result is found by.
 */
import { type ReactNode, useId, useState } from 'react';
import type { Translation } from '#shared/records/translation.ts';
import { classes } from '#web/foundation/look/classes.ts';
import look from '#web/foundation/look/text.module.css';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { languageName, translate } from '#web/foundation/words.ts';
import style from './translated-text.module.css';
import { type Translatable, useTranslation } from './translations.ts';

type TranslatedTextProps = {
  /** As the screen asked for it with `useTranslations`. */
  of: Translatable;
  /** As it was written. */
  children: ReactNode;
  /** Draws the translation. */
  draw: (text: string) => ReactNode;
};

/** What somebody wrote, in the reader's language as soon as that is there. */
export function TranslatedText({ of, children, draw }: TranslatedTextProps) {
  const translation = useTranslation(of);
  // No answer yet, any state but 'translated' and a null text all end the same way: the children
  // come back as they are, without a wrapper.
  if (translation?.state !== 'translated' || translation.text === null) return children;
  return (
    <Translated translation={translation} written={children}>
      {draw(translation.text)}
    </Translated>
  );
}

type TranslatedProps = { translation: Translation; written: ReactNode; children: ReactNode };

function Translated({ translation: { from, numbers }, written, children }: TranslatedProps) {
  const [showsOriginal, setShowsOriginal] = useState(false);
  const id = useId();
  // Where the numbers may differ, the original comes first and cannot be folded away, so both can
  // be compared without a press.
  if (numbers === 'mismatch') {
    return (
      <div className={style.translated}>
        <div>{written}</div>
        <Notice kind="warn">{translate('Check the numbers: they may differ in the translation.')}</Notice>
        <p className={style.note}>{translate('Translation')}</p>
        <div>{children}</div>
      </div>
    );
  }
  // The block for the original stays in the page while hidden, so that `aria-controls` has a
  // target, but the written text is drawn into it only once it is opened.
  return (
    <div className={style.translated}>
      <div>{children}</div>
      <p className={style.note}>
        {translate('Translated from {language}', { language: languageName(from ?? '') })}{' '}
        <button
          type="button"
          className={look.link}
          aria-expanded={showsOriginal}
          aria-controls={id}
          onClick={() => setShowsOriginal(!showsOriginal)}
        >
          {showsOriginal ? translate('Hide original') : translate('Show original')}
        </button>
      </p>
      {numbers === 'ok' && (
        <p className={style.note}>
          {translate(
            "Translated automatically. Numbers, amounts and dates can't be guaranteed: check the original.",
          )}
        </p>
      )}
      <div id={id} hidden={!showsOriginal} className={classes(style.original)}>
        {showsOriginal && written}
      </div>
    </div>
  );
}
