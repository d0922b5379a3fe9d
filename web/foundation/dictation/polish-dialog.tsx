/*
 * Lets the person pick a tone and a kind of message, has the text polished and puts the result
 * into its box. Submitting starts a mutation around `polishOf`, which reads the text before and
 * after the request and joins the result with what was typed meanwhile. On success the dialog
 * closes first, then the box is edited, and only then does the caller hear of the polish. On
 * failure the dialog stays open with the error, and the text is untouched.
 */
import { useMutation } from '@tanstack/react-query';
import { WandSparkles } from 'lucide-react';
import { useId, useState } from 'react';
import { flushSync } from 'react-dom';
import {
  POLISH_KIND_LABELS,
  POLISH_KINDS,
  POLISH_TONE_LABELS,
  POLISH_TONES,
  type PolishKind,
  type PolishTone,
} from '#shared/vocabulary/dictation.ts';
import { editBox } from '../compose/edit-box.ts';
import text from '../look/text.module.css';
import { BesidePage } from '../ui/beside-page.tsx';
import { Button } from '../ui/button.tsx';
import { UserError } from '../ui/errors.ts';
import { RadioChoices, Select } from '../ui/fields.tsx';
import { Modal } from '../ui/modal.tsx';
import { ErrorNotice } from '../ui/notice.tsx';
import { translate } from '../words.ts';
import style from './dictation.module.css';
import { polishText } from './polish-text.ts';
import type { PolishAs } from './queries.ts';
import type { Polish, WrittenText } from './written-text.ts';

type PolishDialogProps = {
  text: WrittenText;
  as: PolishAs;
  /** The person's usual one. */
  tone: PolishTone;
  /**
   * Gets the texts before and after, which is what undoing needs. It is not called when the box
   * could not be edited.
   */
  onPolished: (polish: Polish) => void;
  onClose: () => void;
};

/** Asks how to polish a box's text, and does it. */
export function PolishDialog({ text: written, as, tone: usual, onPolished, onClose }: PolishDialogProps) {
  const titleId = useId();
  // Starts from the usual tone. Another choice counts for this dialog only and is not saved as the
  // usual one.
  const [tone, setTone] = useState(usual);
  const [kind, setKind] = useState<PolishKind>('none');
  const polishing = useMutation({
    mutationFn: () => polishOf(written, { as, tone, kind }),
    // React would normally put off the closing until this handler had returned, which is after the
    // edit. `flushSync` applies it before the next line runs.
    onSuccess: (polish) => {
      // Behind a dialog the box cannot be changed.
      flushSync(onClose);
      const { after } = polish;
      // The box may be gone by now. Then nothing is edited and no polish is reported, so there is
      // none to undo.
      const box = written.box.current;
      if (box && editBox(box, () => ({ text: after, start: after.length, end: after.length })))
        onPolished(polish);
    },
  });
  const { isPending, error } = polishing;
  const close = () => {
    // A running request cannot be called off here, and its result would still go into the box, so
    // the dialog stays until it is settled.
    if (!isPending) onClose();
  };
  // Outside of the composer's own form.
  return (
    <BesidePage>
      <Modal open onDismiss={close} labelledBy={titleId} className={style.dialog}>
        <form
          noValidate
          onSubmit={(event) => {
            event.preventDefault();
            // React passes events up through the components even when their elements stand
            // elsewhere in the page, so without this the composer's form could take this submit
            // for its own.
            event.stopPropagation();
            if (!isPending) polishing.mutate();
          }}
        >
          <h2 id={titleId}>{translate('Polish')}</h2>
          <p className={text.soft}>
            {translate(
              'Halvo Qimo fixes the grammar and layout and takes out the “uh”s. It keeps what you said and adds nothing. You read it before it is sent.',
            )}
          </p>
          <RadioChoices
            legend={translate('Tone')}
            name={`${titleId}-tone`}
            value={tone}
            onChange={setTone}
            options={POLISH_TONES.map((value) => ({ value, label: translate(POLISH_TONE_LABELS[value]) }))}
          />
          <Select
            label={translate('Kind of message')}
            value={kind}
            onChange={({ target }) => setKind(target.value as PolishKind)}
          >
            {POLISH_KINDS.map((value) => (
              <option key={value} value={value}>
                {translate(POLISH_KIND_LABELS[value])}
              </option>
            ))}
          </Select>
          <ErrorNotice error={error} />
          <div className={style.actions}>
            <Button type="submit" icon={<WandSparkles />} busy={isPending}>
              {translate('Polish')}
            </Button>
            <Button variant="secondary" disabled={isPending} onClick={close}>
              {translate('Cancel')}
            </Button>
          </div>
        </form>
      </Modal>
    </BesidePage>
  );
}

/** What came into the text meanwhile stays behind the polished words. */
async function polishOf(
  { box, store }: WrittenText,
  choice: { as: PolishAs; tone: PolishTone; kind: PolishKind },
): Promise<Polish> {
  // The text is read here and again after the request, since the store can change while the server
  // works.
  const asked = store.get().text;
  const polished = await polishText(asked, choice);
  const before = store.get().text;
  // Only additions at the end can be joined on. With 'hi ther' asked and 'hi ther bob' there now,
  // 'Hi there' becomes 'Hi there bob'. A change within or before the asked part fails instead of
  // being overwritten.
  if (!before.startsWith(asked)) {
    throw new UserError(translate('The text has changed meanwhile, so it stays as it is. Polish it again.'));
  }
  const after = polished + before.slice(asked.length);
  // A box without a limit has a `maxLength` of -1, and a missing box is treated the same, so both
  // skip the check. A limit of 0 would still count.
  const most = box.current?.maxLength ?? -1;
  if (most >= 0 && after.length > most) {
    throw new UserError(
      translate('Polished, the text is too long for this box. Your own words stay as they are.'),
    );
  }
  // `before` is the later reading, so undoing also keeps what was typed during the request.
  return { before, after };
}
