/*
 * Shows a plain-text message in two parts that splitQuoted cuts from it: the fresh words, and the
 * earlier messages behind a button. The fresh part is drawn as a list of fields or as a paragraph,
 * and may be wrapped so that a translation can take its place. The earlier part stays outside that
 * wrapping.
 */
import { useId, useState } from 'react';
import { splitQuoted } from '#shared/vocabulary/quoted-text.ts';
import { TranslatedText } from '#web/ai/public/translated-text.tsx';
import type { Translatable } from '#web/ai/public/translations.ts';
import { ContactText } from '#web/foundation/contact/contact-text.tsx';
import { inBlocks } from '#web/foundation/long-text/in-blocks.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import look from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { FieldBlocksText } from './forwarded/field-blocks-text.tsx';
import style from './message-body.module.css';

type PlainTextProps = {
  text: string;
  /** The lines of a form stand as a list. */
  tidied?: boolean;
  /** It shows in the reader's language. */
  translated?: Translatable | undefined;
};

/** What somebody wrote without HTML, with the earlier messages folded away. */
export function PlainText({ text, tidied = false, translated }: PlainTextProps) {
  const { fresh, earlier } = splitQuoted(text);
  // Tidying needs some fresh text. A reply that holds nothing but quoted lines, or just spaces,
  // falls through to the paragraph and shows a muted "(no text)", even when tidied is set.
  const said =
    tidied && fresh.trim() ? (
      <FieldBlocksText text={fresh} />
    ) : (
      <p dir="auto" className={classes(style.text, !fresh.trim() && look.muted)}>
        {fresh.trim() ? <ContactText text={fresh} /> : translate('(no text)')}
      </p>
    );
  // The translation is drawn by this same component but without the translated prop, which is what
  // ends the recursion. The original goes in as children.
  return (
    <>
      {translated ? (
        <TranslatedText of={translated} draw={(text) => <PlainText text={text} />}>
          {said}
        </TranslatedText>
      ) : (
        said
      )}
      {earlier && <EarlierMessages text={earlier} />}
    </>
  );
}

function EarlierMessages({ text: earlier }: { text: string }) {
  // Starts folded for each message. The quote stays in the page with the hidden attribute instead
  // of being left out, so the id in aria-controls points at a real element even while closed.
  const [isOpen, setOpen] = useState(false);
  const id = useId();
  return (
    <div className={style.earlier}>
      <button
        type="button"
        className={classes(look.link, look.small)}
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={() => setOpen(!isOpen)}
      >
        {isOpen ? translate('Hide earlier messages') : translate('Show earlier messages')}
      </button>
      <blockquote id={id} hidden={!isOpen} dir="auto" className={style.text}>
        {inBlocks(earlier, (block) => block)}
      </blockquote>
    </div>
  );
}
