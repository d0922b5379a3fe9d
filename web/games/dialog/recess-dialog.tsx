/*
 * Puts the available tabs into a drawer and holds the one invitation that they share. Settings and
 * the conversation decide which tabs there are; the active tab's panel changes the invitation, and
 * the footer sends it for the play tab. Tabs that post also get the time left and, if no
 * conversation was given, the choice of a place.
 */
import { useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { useVavadoSettings } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { translate } from '#web/foundation/words.ts';
import type { GameKind } from '../catalogue.ts';
import { RecessTimeLeft } from '../time/recess-time.tsx';
import { hasPlayers } from './game-place.ts';
import { recessTabs } from './recess-tabs.ts';
import { type Invitation, partOf, useInvitation } from './use-invitation.ts';

type RecessDialogProps = {
  /** Without one, the person chooses where to play. */
  conversation?: Conversation;
  onClose: () => void;
  /** A game that was picked before. */
  kind?: GameKind;
};

/** The one place in which something of Recess begins. */
export function RecessDialog({ conversation, onClose, kind }: RecessDialogProps) {
  const { data: settings } = useVavadoSettings();
  const firstKind = kind ?? null;
  // Takes `onClose` itself and not the guarded `close` below: the mutation still counts as pending
  // while its success handler runs, and the guarded one would do nothing then.
  const invitation = useInvitation(conversation, firstKind, onClose);
  const { choice, isOneToOne, canPost, isSending, error, send } = invitation;
  // Without a conversation this is true, because the list of places holds just those where a game
  // can be played.
  const canPlay = !conversation || hasPlayers(conversation);
  const tabs = recessTabs.filter(({ isOn, isPosting }) => isOn(settings) && (canPlay || !isPosting));
  const [chosen, setChosen] = useState<string>();
  // Nothing is chosen at first, so the first tab opens. The same fallback applies when settings
  // arrive and switch off the tab that was chosen.
  const tab = tabs.find(({ value }) => value === chosen) ?? tabs[0];
  // Used by the drawer, the cancel button and the panels, so that the dialog stays until a running
  // request has its answer or error.
  const close = () => {
    if (!isSending) onClose();
  };
  // Does not flash up while settings load: until then breathing counts as on, so at least that tab
  // is there.
  if (!tab) {
    return (
      <Drawer
        open
        onClose={onClose}
        title={translate('Recess')}
        footer={<Button onClick={onClose}>{translate('Close')}</Button>}
      >
        <Notice kind="info">{translate('Recess is switched off in this vavado.')}</Notice>
      </Drawer>
    );
  }
  // Null as long as no game is picked, which keeps the send button disabled even when a place is
  // set.
  const part = partOf(choice, isOneToOne);
  return (
    <Drawer
      open
      onClose={close}
      title={translate('Recess')}
      footer={
        <>
          {tab.value === 'play' && (
            <Button busy={isSending} disabled={!part || !canPost} onClick={() => part && send(part)}>
              {translate('Send invitation')}
            </Button>
          )}
          <Button variant="secondary" disabled={isSending} onClick={close}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <ErrorNotice error={error} />
      {tabs.length > 1 && (
        <Tabs
          label={translate('Recess')}
          tabs={tabs.map(({ value, label }) => ({ value, label: translate(label) }))}
          value={tab.value}
          onChange={setChosen}
        />
      )}
      {tab.isPosting && (
        <>
          <RecessTimeLeft />
          <PlaceChoice invitation={invitation} isNext={firstKind !== null} />
        </>
      )}
      <tab.Panel invitation={invitation} firstKind={firstKind} onClose={close} />
    </Drawer>
  );
}

/** `isNext`: the game is chosen already, and only the place is missing. */
function PlaceChoice({ invitation, isNext }: { invitation: Invitation; isNext: boolean }) {
  const { targets, choice, change } = invitation;
  // The dialog was opened in a conversation, so there is no place to ask for.
  if (!targets) return null;
  // A new place goes through `change`, which also resets the opponent; a game that cannot be
  // played there is then dropped.
  return (
    <Select
      label={translate('Play in')}
      autoFocus={isNext}
      value={choice.place}
      onChange={({ target }) => change({ place: target.value })}
    >
      <option value="">{translate('Choose a channel or person')}</option>
      {targets.map(({ key, label }) => (
        <option key={key} value={key}>
          {label}
        </option>
      ))}
    </Select>
  );
}
