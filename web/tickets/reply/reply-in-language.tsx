import { useMutation } from '@tanstack/react-query';
import { type RefObject, useEffect, useId, useRef, useState } from 'react';
import { isLanguage, type Language } from '#shared/languages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import type { TranslatedDraft } from '#shared/records/translation.ts';
import { translateDraft } from '#web/ai/public/queries.ts';
import { useStorePart } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { currentLanguage, languageName, translate } from '#web/foundation/words.ts';
import { useCustomerLanguage } from '../customer-language.ts';
import form from './reply-form.module.css';
import style from './reply-in-language.module.css';
import { changeReply, type ReplyStore } from './unsent-reply.ts';

/** `written`: the text that it was made from. */
type Preview = TranslatedDraft & { written: string };

/** A reply in the language of the customer. It is shown before it goes, and gone as soon as the text changes. */
export function useReplyInLanguage(ticket: Ticket, store: ReplyStore) {
  const [made, setMade] = useState<Preview | null>(null);
  const isCurrent = useStorePart(store, ({ text }) => text === made?.written);
  const language = languageOf(useCustomerLanguage(ticket));
  // What goes now is not what an earlier attempt may have sent.
  const beginAnew = () => changeReply(store, { text: store.get().text });
  const translating = useMutation({
    mutationFn: async (target: Language): Promise<Preview> => {
      const written = store.get().text;
      const { text, numbers } = await translateDraft(written, target);
      return { written, text: withOriginal(text, written), numbers };
    },
    onSuccess: (preview) => {
      beginAnew();
      setMade(preview);
    },
  });
  return {
    language: ticket.product || ticket.liveChat ? null : language,
    translating,
    preview: isCurrent ? made : null,
    drop: () => {
      beginAnew();
      setMade(null);
    },
  };
}

/** One that the person does not write in anyway. */
function languageOf(code: string | null): Language | null {
  const language = code?.split(/[-_]/, 1)[0]?.toLowerCase();
  return isLanguage(language) && language !== currentLanguage() ? language : null;
}

const withOriginal = (text: string, written: string): string =>
  `${text}\n\n--\n(Original / ${languageName(currentLanguage())})\n${written}`;

/** The whole e-mail as the customer gets it. */
export function TranslationPreview({ preview: { text, numbers } }: { preview: TranslatedDraft }) {
  const headId = useId();
  const card = useRef<HTMLElement>(null);
  // The button that asked for it has gone.
  useEffect(() => card.current?.focus(), []);
  return (
    <section ref={card} tabIndex={-1} aria-labelledby={headId} className={style.preview}>
      <h3 id={headId}>{translate('This exact text will be sent:')}</h3>
      <p dir="auto" className={style.text}>
        {text}
      </p>
      {numbers === 'mismatch' && (
        <Notice kind="warn">{translate('Check the numbers: they may differ in the translation.')}</Notice>
      )}
      {numbers === 'ok' && (
        <Notice kind="info">
          {translate(
            "Translated automatically. Numbers, amounts and dates can't be guaranteed: check the original.",
          )}
        </Notice>
      )}
    </section>
  );
}

type ButtonsProps = {
  box: RefObject<HTMLTextAreaElement | null>;
  canSend: boolean;
  isSending: boolean;
  onBack: () => void;
  onSend: () => void;
};

/** In the place of the buttons that send the text as it was written. */
export const PreviewButtons = ({ box, canSend, isSending, onBack, onSend }: ButtonsProps) => (
  <span className={form.send}>
    <Button
      variant="ghost"
      size="sm"
      disabled={isSending}
      onClick={() => {
        onBack();
        box.current?.focus();
      }}
    >
      {translate('Back to editing')}
    </Button>
    <Button size="sm" disabled={!canSend && !isSending} busy={isSending} onClick={onSend}>
      {translate('Send this')}
    </Button>
  </span>
);
