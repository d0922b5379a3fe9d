/*
 * Draws what useQuickReplies returns: chips with suggested answers, an empty strip while they are
 * on their way, or a question to the person. A press on a chip first reports its slot to the hook,
 * then calls the action that the caller passed in. Reactions and GIFs end the set at once, while a
 * text only goes into the box and the set ends when the hook hears that it was sent. The two
 * questions send their answers through mutations and say with a toast how it went, where there is
 * something to say.
 */
import { useMutation } from '@tanstack/react-query';
import { Bookmark, FileText, Sparkles, X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { ChatGif } from '#shared/records/chat.ts';
import type { QuickReply, QuickReplySet } from '#shared/records/quick-replies.ts';
import { QUICK_REPLY_OFFER_TEXT } from '#shared/vocabulary/quick-replies.ts';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { answerQuickReplyOffer, answerSaveOffer } from './queries.ts';
import type { QuickReplies } from './quick-replies.ts';
import style from './quick-reply-strip.module.css';

/**
 * Only onText is required. Without onReaction or onGif, items of that kind get no chip; without
 * onCard, the text is still put into the box.
 */
type Actions = {
  /** Puts a text into the box. */
  onText: (text: string) => void;
  onReaction?: (emoji: string) => void;
  /** Sends a GIF at once. */
  onGif?: (gif: ChatGif) => void;
  /** Attaches a record of the CRM. */
  onCard?: (card: NonNullable<QuickReply['card']>, token: string) => void;
};

/** Up to three answers above an empty box. */
export function QuickReplyStrip({ replies, ...actions }: Actions & { replies: QuickReplies }) {
  const { set, isComing, offer, save } = replies;
  // The question comes before all else: while it is open, neither chips nor the offer to save are
  // drawn.
  if (offer) return <QuickReplyOffer />;
  return (
    <>
      {set && <Chips key={set.id} set={set} replies={replies} {...actions} />}
      {!set && isComing && <div className={style.strip} />}
      {save && <SaveReplyOffer save={save} onAnswered={() => replies.answeredSave(save.ref)} />}
    </>
  );
}

/** Some of them act at once. Nobody has read them yet who presses that soon: they meant what stood there before. */
const READ_MS = 400;

type ChipsProps = Actions & { set: QuickReplySet; replies: QuickReplies };

/**
 * Mounted with the set's id as key, so a new set starts with a new shownAt and READ_MS counts
 * afresh.
 */
function Chips({ set, replies, onText, onReaction, onGif, onCard }: ChipsProps) {
  // Read once on mount. Presses within the first 400 ms do nothing: one at 250 ms is ignored, one
  // at 450 ms acts.
  const [shownAt] = useState(() => performance.now());
  // Items that cannot be shown leave an empty place instead of being filtered out. The index must
  // stay the slot in set.items, since reports and keys rely on it: if slot 0 is empty, the next
  // chip still reports slot 1.
  const chips = set.items.map((item, slot) => {
    const { kind, emoji, gif, text = '', card, cardToken } = item;
    if (kind === 'reaction') {
      return (
        onReaction &&
        emoji && {
          label: emoji,
          name: translate('React with {emoji}', { emoji }),
          hint: translate('React'),
          act: () => {
            // Reports the slot and ends the set, because a reaction goes out without passing
            // through the box.
            replies.used(slot);
            onReaction(emoji);
          },
        }
      );
    }
    if (kind === 'gif') {
      return (
        onGif &&
        gif && {
          label: <img src={gif.still ?? gif.url} alt="" />,
          name: translate('Send the GIF {title}', { title: gif.title }),
          hint: gif.title,
          act: () => {
            replies.used(slot);
            onGif(gif);
          },
        }
      );
    }
    return {
      ...wordsOf(item),
      // Uses took, not used: the text is only in the box, and the set ends later through
      // replies.sent.
      act: () => {
        replies.took(slot);
        onText(text);
        // A card is attached only together with its token; with either one absent, just the text
        // is used.
        if (card && cardToken) onCard?.(card, cardToken);
      },
    };
  });
  // With no usable chip there would be only a close button, so the whole group is left out.
  if (!chips.some(Boolean)) return null;
  return (
    // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- it groups buttons, not fields
    <div role="group" aria-label={translate('Quick replies')} className={style.strip}>
      <div className={style.chips}>
        {chips.map(
          (chip, slot) =>
            chip && (
              <button
                key={set.items[slot]?.ref}
                {...keepFocusProps}
                type="button"
                title={chip.hint}
                aria-label={chip.name}
                onClick={() => performance.now() - shownAt > READ_MS && chip.act()}
              >
                {chip.label}
              </button>
            ),
        )}
      </div>
      <IconButton
        {...keepFocusProps}
        size="sm"
        label={translate('Hide these suggestions')}
        icon={<X />}
        onClick={replies.dismiss}
      />
    </div>
  );
}

const LONGEST = 48;
/**
 * The ellipsis counts towards the limit: 48 characters stay whole, while 49 become the first 47
 * and "…", again 48.
 */
const short = (label: string) => (label.length > LONGEST ? `${label.slice(0, LONGEST - 1)}…` : label);

type Words = { label: ReactNode; name?: string; hint?: string };

/**
 * Chooses label and hint by kind. An empty name falls back to the text, and the hint carries the
 * full text of records and saved replies, since the label may be cut. Other kinds get the bare
 * label.
 */
function wordsOf({ kind, text = '', name = '', mine }: QuickReply): Words {
  const said = <span dir="auto">{short(name || text)}</span>;
  const withIcon = (icon: ReactNode) => (
    <>
      {icon}
      {said}
    </>
  );
  if (kind === 'record') return { label: withIcon(<FileText />), hint: text };
  if (kind === 'voice') {
    return { label: withIcon(<Sparkles />), hint: translate('Written by Halvo Qimo in your style') };
  }
  if (kind !== 'saved') return { label: said };
  return mine
    ? { label: withIcon(<Bookmark />), hint: translate('Your saved reply: {text}', { text }) }
    : { label: said, hint: translate('Saved reply: {text}', { text }) };
}

function QuickReplyOffer() {
  const toast = useToast();
  const answering = useMutation({
    mutationFn: answerQuickReplyOffer,
    // Only a yes needs explaining. The other answers give no toast.
    onSuccess: (_, answer) => {
      if (answer !== 'yes') return;
      toast(
        translate(
          'Your usual replies will show above the box. You can turn this off in Settings, Halvo Qimo.',
        ),
      );
    },
    onError: () => toast(translate('That did not work. Try again.'), 'error'),
  });
  // The constant assertion keeps the first entries as literal types, which mutate requires.
  const answers = [
    ['yes', translate('Yes, suggest them')],
    ['not_now', translate('Not now')],
    ['never', translate("Don't ask again")],
  ] as const;
  return (
    <Noticed text={translate(QUICK_REPLY_OFFER_TEXT)}>
      {answers.map(([answer, label]) => (
        <Button
          key={answer}
          {...keepFocusProps}
          variant={answer === 'yes' ? 'secondary' : 'ghost'}
          size="sm"
          disabled={answering.isPending}
          onClick={() => answering.mutate(answer)}
        >
          {label}
        </Button>
      ))}
    </Noticed>
  );
}

type SaveProps = { save: NonNullable<QuickReplySet['save']>; onAnswered: () => void };

/**
 * Asks whether a text that was often sent should be saved. While the answer is on its way both
 * buttons are disabled; after an error the question stays, so it can be answered again.
 */
function SaveReplyOffer({ save: { ref, text, uses }, onAnswered }: SaveProps) {
  const toast = useToast();
  const answering = useMutation({
    // Cuts the first two characters off the ref, so that one like "p:1" is sent as "1".
    mutationFn: (answer: 'save' | 'no') => answerSaveOffer(ref.slice(2), answer),
    onSuccess: (saved) => {
      // Marks this ref as answered in the hook, which removes the question after either answer.
      onAnswered();
      // The server's reply decides, not the button pressed: no toast claims a save that it did not
      // confirm.
      if (saved) toast(translate('Saved. Only you see it, here and under Saved replies.'));
    },
    onError: () => toast(translate('That did not work. Try again.'), 'error'),
  });
  return (
    <Noticed
      text={translate("You've sent “{text}” {uses} times. Save it as one of your saved replies?", {
        text,
        uses,
      })}
    >
      <Button
        {...keepFocusProps}
        variant="secondary"
        size="sm"
        disabled={answering.isPending}
        onClick={() => answering.mutate('save')}
      >
        {translate('Save it')}
      </Button>
      <Button
        {...keepFocusProps}
        variant="ghost"
        size="sm"
        disabled={answering.isPending}
        onClick={() => answering.mutate('no')}
      >
        {translate('No thanks')}
      </Button>
    </Noticed>
  );
}

/** Something that Halvo Qimo asks by itself. */
const Noticed = ({ text, children }: { text: string; children: ReactNode }) => (
  // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- it groups buttons, not fields
  <div role="group" aria-label={translate('Halvo Qimo noticed')} className={style.noticed}>
    <p>
      <Sparkles />
      <span dir="auto">{text}</span>
    </p>
    <span>{children}</span>
  </div>
);
