/*
 * Draws the popup settings and a button that shows a sample card. Choices are kept in two places:
 * whether popups show, their style, stay and full-screen rule go through `change` with the other
 * notification settings, while corner and size go to `savePopupPrefs` and are mirrored in local
 * state. With popups off, only the first tick and the test button remain.
 */
import { useState } from 'react';
import {
  POPUP_STAY_SECONDS,
  type PopupSize,
  type PopupStaySeconds,
} from '#shared/vocabulary/notifications.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { nativeHost, varnoDesktop } from '#web/foundation/host.ts';
import { useCan } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { popupCorner, popupSize, savePopupPrefs } from '../cards/popup-prefs.ts';
import { popupStore, testPopupId } from '../cards/popup-store.ts';
import { Choices, Tick } from './choices.tsx';
import { CornerPicker } from './corner-picker.tsx';
import { NewTicketPopupsField } from './new-ticket-popups-field.tsx';
import { Section } from './section.tsx';
import style from './settings.module.css';
import type { SettingsController } from './use-notification-settings.ts';

/**
 * Typed as a full Record, so a new stay length in `PopupStaySeconds` won't compile until it has a
 * label here. The order on screen comes from `POPUP_STAY_SECONDS`, not from this object, whose
 * whole-number keys would list 0 first. Zero stands for no time limit.
 */
const STAYS: Record<PopupStaySeconds, Word> = {
  5: wordKey('5 seconds'),
  10: wordKey('10 seconds'),
  30: wordKey('30 seconds'),
  0: wordKey('Until I close it'),
};

/** Shows on this page what cards look like, whatever the person chose. */
export function showTestPopup(): void {
  // The card goes straight into the store without a look at the settings, which is why the button
  // also works while popups are off. It belongs to no conversation, message or ticket, so those
  // ids are null and `/app` is the one place it points to.
  popupStore.add({
    notificationId: testPopupId(),
    readerId: '',
    kind: 'direct',
    who: null,
    whoName: translate('Halvo Varno'),
    where: null,
    subject: null,
    text: translate('This is a test popup. New messages and tickets will look like this.'),
    conversationId: null,
    messageId: null,
    threadId: null,
    ticketId: null,
    url: '/app',
    canAssign: false,
  });
}

export function PopupsSection({ value, change }: SettingsController) {
  const can = useCan();
  // These two start from the stored preferences when the section mounts. After that the local
  // state is what the pickers show, so a change made elsewhere isn't picked up until the next
  // mount.
  const [corner, setCorner] = useState(popupCorner);
  const [size, setSize] = useState(popupSize);
  // Nothing to set in the native host. The return must stay below the hooks, because React needs
  // the same hooks in the same order on each render.
  if (nativeHost) return null;
  // `popupStaySec` is a number, but `Choices` gets strings here, so it is turned into text for the
  // options and back with `Number` when chosen: 30 becomes '30' and then 30 again, and 0 survives
  // as '0'. Compare it with care, since 0 is a real choice and also falsy.
  const { popups, popupStyle, popupStaySec, popupFullScreen } = value;
  // Sets the state as well as saving: the state redraws the choice, the save keeps it. Nothing
  // goes through `change`, so the notification settings stay untouched.
  const chooseSize = (chosen: PopupSize) => {
    setSize(chosen);
    savePopupPrefs({ size: chosen });
  };
  return (
    <Section
      title={translate('Popups')}
      lead={translate(
        'A small card in a corner of your screen when something new arrives, with buttons to reply or open it. In the Halvo Varno app for Mac and Windows, also while its window is closed. In a browser, while Halvo Varno is open in a tab.',
      )}
    >
      <Tick
        label={translate('Show popups')}
        hint={translate('Off: nothing pops up. Everything still waits in My Work and on the badge.')}
        checked={popups}
        onChange={(isOn) => change({ popups: isOn })}
      />
      {popups && (
        <>
          <Choices
            legend={translate('Popups look like')}
            name="popup-style"
            value={popupStyle}
            onChange={(chosen) => change({ popupStyle: chosen })}
            options={[
              {
                value: 'own',
                label: translate('Halvo Varno’s own (recommended)'),
                hint: translate(
                  'Reply, open or assign right in the popup. They look like the rest of Halvo Varno.',
                ),
              },
              {
                value: 'system',
                label: translate('My computer’s notifications'),
                hint: translate(
                  'The usual ones from Windows, your Mac or your browser. Fewer buttons, and your computer’s own settings apply.',
                ),
              },
            ]}
          />
          <CornerPicker
            value={corner}
            onChange={(chosen) => {
              // As with the size, state first for the picker, then the stored preference. Leaving
              // out either would show the old corner now or lose the new one later.
              setCorner(chosen);
              savePopupPrefs({ corner: chosen });
            }}
          />
          <div>
            <Choices
              legend={translate('Stay on screen')}
              name="popup-stay"
              value={String(popupStaySec)}
              onChange={(chosen) => change({ popupStaySec: Number(chosen) as PopupStaySeconds })}
              options={POPUP_STAY_SECONDS.map((seconds) => ({
                value: String(seconds),
                label: translate(STAYS[seconds]),
              }))}
            />
            <p className={style.note}>
              {translate('A popup waits while your pointer is on it, or while you write a reply.')}
            </p>
          </div>
          <Choices
            legend={translate('Size')}
            name="popup-size"
            value={size}
            onChange={chooseSize}
            options={[
              {
                value: 'compact',
                label: translate('Compact'),
                hint: translate('One line each, so more fit.'),
              },
              {
                value: 'roomy',
                label: translate('Roomy'),
                hint: translate('More of the message, and bigger buttons.'),
              },
            ]}
          />
          {varnoDesktop && (
            <Tick
              label={translate('Show over full-screen apps')}
              hint={translate(
                'Also while a video, a slideshow or another app fills the screen. Off: they wait until you leave full screen. Only in the Halvo Varno app for Mac and Windows.',
              )}
              checked={popupFullScreen}
              onChange={(isOn) => change({ popupFullScreen: isOn })}
            />
          )}
          {can('ticket.view') && <NewTicketPopupsField value={value} change={change} />}
        </>
      )}
      <footer>
        <p className={style.note}>
          {translate('It comes in the corner you chose, for as long as you chose.')}
        </p>
        <Button variant="secondary" onClick={showTestPopup}>
          {translate('Show me a test popup')}
        </Button>
      </footer>
    </Section>
  );
}
