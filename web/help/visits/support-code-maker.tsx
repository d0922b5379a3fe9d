/*
 * Makes a support code from two choices, what may be done and for how long, and then shows the
 * code in place of the form. Which of the two is drawn depends on `held` alone, and the parent
 * owns it: a successful request hands the new code up through `onHold`, and dropping it sends null
 * the same way. The choices stay in this component's state meanwhile, so the form comes back as it
 * was left.
 */
import { useMutation } from '@tanstack/react-query';
import { Check, Eye, Wrench, X } from 'lucide-react';
import { type ReactNode, type SubmitEvent, useState } from 'react';
import type { NewSupportCode, SupportCode } from '#shared/records/support-visits.ts';
import { type SupportMode, supportModeLabels, supportModes } from '#shared/vocabulary/support-visits.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { HeldCode } from './held-code.tsx';
import { makeSupportCode } from './queries.ts';
import { hoursText, SUPPORT_HOURS } from './visit-words.ts';
import style from './visits.module.css';

type SupportCodeMakerProps = {
  /** The code that was made last, for as long as the page shows it. */
  held: NewSupportCode | null;
  /**
   * Gets the new code after it was made, and null when the person is done with it and wants the
   * form back.
   */
  onHold: (code: NewSupportCode | null) => void;
  /**
   * The codes as last read from the server. Used only to look up how the held one is doing.
   */
  codes: readonly SupportCode[];
};

/** What Halvo Support may do and for how long; then the digits to read out. */
export function SupportCodeMaker({ held, onHold, codes }: SupportCodeMakerProps) {
  const [mode, setMode] = useState<SupportMode>('look');
  const [hours, setHours] = useState<number>(SUPPORT_HOURS[0]);
  // Has to stand above the early return below, like the states, because hooks must run in the same
  // order on each render.
  const making = useMutation({ mutationFn: makeSupportCode, onSuccess: onHold });
  if (held) {
    // The list is newer than the answer to the request. A code held as "waiting" that the list
    // calls "used" is shown as used. While the list doesn't have it yet, or couldn't be read, the
    // state from its making counts.
    const state = codes.find(({ id }) => id === held.id)?.state ?? held.state;
    return (
      <section tabIndex={-1} className={panel.panel} aria-label={translate('Your code')}>
        <div>
          <HeldCode code={held} state={state} onDrop={() => onHold(null)} />
        </div>
      </section>
    );
  }
  // Runs for the button and for Enter in the form alike.
  function submit(event: SubmitEvent) {
    event.preventDefault();
    // A second submit while the first is on its way would make two codes, of which only one could
    // be held with its digits.
    if (!making.isPending) making.mutate({ mode, hours });
  }
  return (
    <section tabIndex={-1} className={panel.panel} aria-label={translate('Make a code')}>
      <form noValidate className={panel.form} aria-label={translate('Make a code')} onSubmit={submit}>
        <Step number={1} title={translate('What may Halvo Support do?')}>
          <div className={style.modes}>
            {supportModes.map((one) => (
              <SupportModeChoice key={one} mode={one} chosen={mode} onChoose={setMode} />
            ))}
          </div>
        </Step>
        <Step number={2} title={translate('For how long?')}>
          <div className={style.hours}>
            {SUPPORT_HOURS.map((one) => (
              <label key={one}>
                <input
                  type="radio"
                  name="support-hours"
                  checked={hours === one}
                  onChange={() => setHours(one)}
                />
                {hoursText(one)}
              </label>
            ))}
          </div>
        </Step>
        <ErrorNotice error={making.error} />
        <footer>
          <Button type="submit" size="lg" busy={making.isPending} data-help="help-code">
            {translate('Make a code')}
          </Button>
        </footer>
      </form>
    </section>
  );
}

/**
 * A fieldset with a legend, so that the radio buttons inside are announced together with the
 * question they answer.
 */
const Step = ({ number, title, children }: { number: number; title: string; children: ReactNode }) => (
  <fieldset className={style.step}>
    <legend>
      <span className={style.number}>{number}</span>
      {title}
    </legend>
    {children}
  </fieldset>
);

/**
 * `mode` is what this card stands for, `chosen` what is picked now; the radio is checked where
 * they are equal.
 */
type SupportModeChoiceProps = {
  mode: SupportMode;
  chosen: SupportMode;
  onChoose: (mode: SupportMode) => void;
};

/**
 * The whole card is a label, so a click anywhere on it chooses the mode. The radio has its own
 * short name, as it would otherwise be read out with all the text of the card. A mode other than
 * "fix" gets the eye and the list of what can be seen.
 */
function SupportModeChoice({ mode, chosen, onChoose }: SupportModeChoiceProps) {
  const name = translate(supportModeLabels[mode]);
  return (
    <label className={style.mode}>
      <b>
        {mode === 'fix' ? <Wrench /> : <Eye />}
        {name}
        <input
          type="radio"
          name="support-mode"
          aria-label={name}
          checked={chosen === mode}
          onChange={() => onChoose(mode)}
        />
      </b>
      {mode === 'fix' ? <WhatTheyFix /> : <WhatTheySee />}
    </label>
  );
}

/**
 * The text is also the key, so no two items of one list may read the same.
 */
const Ticked = ({ items }: { items: readonly string[] }) => (
  <ul>
    {items.map((item) => (
      <li key={item}>
        <Check />
        {item}
      </li>
    ))}
  </ul>
);

/**
 * Plain words, not tied to the rights themselves: when those change, these lists have to be
 * changed by hand.
 */
const WhatTheyFix = () => (
  <>
    <span>{translate('See the same, and make these fixes:')}</span>
    <Ticked
      items={[
        translate('Move a ticket to Trash or bring it back'),
        translate('Read a mailbox again'),
        translate('Sign out one person’s device'),
      ]}
    />
    <small>{translate('Every fix is shown to them in plain words first, and recorded here.')}</small>
  </>
);

function WhatTheySee() {
  // Drawn apart from `Ticked` because these carry a cross. The icon says nothing to a screen
  // reader, which is why the list has a label. The explanation in `SupportBanner` names much the
  // same things and should keep agreeing with this.
  const hidden = [
    translate('Messages and email text'),
    translate('Subjects and file names'),
    translate('Pictures'),
    translate('Full email addresses'),
  ];
  return (
    <>
      <span>{translate('See what’s there. Change nothing.')}</span>
      <Ticked
        items={[
          translate('What tickets, chats and files exist'),
          translate('Who sent them and when'),
          translate('Mailbox status and errors'),
        ]}
      />
      <ul aria-label={translate('Can’t see')}>
        {hidden.map((item) => (
          <li key={item} className={classes(style.hidden)}>
            <X />
            {item}
          </li>
        ))}
      </ul>
    </>
  );
}
