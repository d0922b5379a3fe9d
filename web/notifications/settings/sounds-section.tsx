/*
 * Lets a person switch notification sounds on, pick the main tone and, if wanted, a separate tone
 * for tickets, channels and direct messages. A group's tone of null means it follows the main one,
 * and both the rows and the master tick rest on that rule. The tone list is built once per render
 * in `SoundsSection` and shared with each `GroupRow`. Picking a tone saves it through `change` and
 * plays it at once, without waiting for the save.
 */
import { Play } from 'lucide-react';
import { useState } from 'react';
import type { NotificationSettings } from '#shared/records/notifications.ts';
import { DEFAULT_TONE, TONE_IDS, TONES, type ToneId } from '#shared/vocabulary/notifications.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { nativeHost, varnoDesktop } from '#web/foundation/host.ts';
import { playTone } from '#web/foundation/live/play-tone.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { currentLanguage, translate, withinSentence } from '#web/foundation/words.ts';
import { Tick } from './choices.tsx';
import { Section } from './section.tsx';
import style from './settings.module.css';
import type { SettingsController } from './use-notification-settings.ts';

/**
 * Settings fields that may hold null. `GroupRow` uses the name both to read the current tone and
 * as the key of the change it sends.
 */
type GroupTone = 'toneTickets' | 'toneChannels' | 'toneDirect';

const GROUPS: readonly { field: GroupTone; label: Word; hint: Word }[] = [
  {
    field: 'toneTickets',
    label: wordKey('Tickets'),
    hint: wordKey('Assigned to you, reminders, ticket discussions, replies not delivered.'),
  },
  {
    field: 'toneChannels',
    label: wordKey('Channel messages'),
    hint: wordKey('Mentions, replies and new messages in channels.'),
  },
  {
    field: 'toneDirect',
    label: wordKey('Direct messages'),
    hint: wordKey('Messages to you, and in groups you are in.'),
  },
];

/** A tone of a later version is called by its id. */
export function toneName(id: string): string {
  const tone = TONES.find((one) => one.id === id);
  return tone ? translate(tone.label) : id;
}

/** The app's own first, the others by what they are called here. */
function tonesInOrder(): { id: ToneId; name: string }[] {
  // The default is taken out here because it is put back at the top below; otherwise it would be
  // listed twice, with the same React key.
  const others = TONE_IDS.filter((id) => id !== DEFAULT_TONE).map((id) => ({ id, name: toneName(id) }));
  // Sorts by the translated names under the rules of the current language, so the order can differ
  // between languages. With `numeric`, a name ending in 2 comes before one ending in 10.
  const order = new Intl.Collator(currentLanguage(), { numeric: true });
  return [
    { id: DEFAULT_TONE, name: toneName(DEFAULT_TONE) },
    ...others.toSorted((one, other) => order.compare(one.name, other.name)),
  ];
}

export function SoundsSection({ value, change }: SettingsController) {
  const { sound, tone } = value;
  // Kept as state because ticking the box saves nothing: all three tones are still null then, and
  // a value worked out from them would untick it again. It is read from the settings only at
  // mount, where one group with its own tone is enough to start ticked.
  const [hasGroups, setHasGroups] = useState(() => GROUPS.some(({ field }) => value[field] !== null));
  const tones = tonesInOrder();
  const chooseGroups = (isOn: boolean) => {
    setHasGroups(isOn);
    // Unticking clears all three in one change, so each group follows the main tone again. The
    // earlier picks are not remembered if the box is ticked once more.
    if (!isOn) change({ toneTickets: null, toneChannels: null, toneDirect: null });
  };
  return (
    <Section
      title={translate('Sounds')}
      lead={translate(
        'Halvo Varno’s own sounds, so you know it’s work before you look. Choosing one plays it; the play button plays it again.',
      )}
    >
      <Tick
        label={translate('Play a sound')}
        hint={translate(
          'Off: notifications arrive silently. Your phone’s own silent mode and Focus still apply.',
        )}
        checked={sound}
        onChange={(isOn) => change({ sound: isOn })}
      />
      {sound && (
        <>
          <div className={style.tone}>
            <Select
              label={hasGroups ? translate('Everything else') : translate('Sound for all notifications')}
              value={tone}
              onChange={({ target }) => {
                // Plays `chosen` and not `tone`, since `tone` in this handler still holds the
                // value from the last render.
                const chosen = target.value as ToneId;
                change({ tone: chosen });
                playTone(chosen);
              }}
            >
              {tones.map(({ id, name }) => (
                <option key={id} value={id}>
                  {id === DEFAULT_TONE ? translate('{name} (default)', { name }) : name}
                </option>
              ))}
            </Select>
            <IconButton
              icon={<Play />}
              label={translate('Play {tone}', { tone: toneName(tone) })}
              onClick={() => playTone(tone)}
            />
          </div>
          <Tick
            label={translate('A different sound for tickets, channels and direct messages')}
            hint={translate('Know what it is without looking at your phone.')}
            checked={hasGroups}
            onChange={chooseGroups}
          />
          {hasGroups &&
            GROUPS.map((group) => <GroupRow key={group.field} {...{ group, tones, value, change }} />)}
          <p className={style.note}>{noteText()}</p>
        </>
      )}
    </Section>
  );
}

type GroupRowProps = {
  group: (typeof GROUPS)[number];
  tones: readonly { id: ToneId; name: string }[];
  value: NotificationSettings;
  change: SettingsController['change'];
};

function GroupRow({ group: { field, label, hint }, tones, value, change }: GroupRowProps) {
  const main = value.tone;
  // A group without its own tone plays the main one, so the play button also has something to play
  // under 'Same as everything else'.
  const play = (id: ToneId | null) => playTone(id ?? main);
  return (
    <div className={style.tone}>
      <Select
        label={translate(label)}
        hint={translate(hint)}
        value={value[field] ?? ''}
        onChange={({ target }) => {
          // The first option has an empty value, as a select can't carry null; here it is turned
          // back into null before saving. Choosing it therefore plays the main tone.
          const chosen = (target.value as ToneId) || null;
          change({ [field]: chosen });
          play(chosen);
        }}
      >
        <option value="">{translate('Same as everything else ({tone})', { tone: toneName(main) })}</option>
        {tones.map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </Select>
      <IconButton
        icon={<Play />}
        label={translate('Play the sound for {group}', {
          group: withinSentence(translate(label)),
        })}
        onClick={() => play(value[field])}
      />
    </div>
  );
}

function noteText(): string {
  // The order decides: the native host is asked first, then the desktop app, and the last text is
  // for a browser with neither.
  if (nativeHost) return translate('Plays on this phone and your other phones with the Halvo Varno app.');
  if (varnoDesktop) return translate('Plays on this computer and on your phones with the Halvo Varno app.');
  return translate(
    'Plays on your phones and computers with the Halvo Varno app. Browsers use the computer’s own notification sound.',
  );
}
