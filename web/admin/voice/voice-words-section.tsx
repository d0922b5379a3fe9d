/*
 * Loads the words once and splits them into two panels, the team's and the person's own, with the
 * polish settings below. The same form and list serve both panels, told apart by `scope` and their
 * limits. What the person may do with team words follows from one flag that comes with the data.
 */
import { useVoiceWords } from '#web/foundation/dictation/queries.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { AddVoiceWordForm } from './add-voice-word-form.tsx';
import { PolishSettingsCard } from './polish-settings-card.tsx';
import { StarterPackPicker } from './starter-pack-picker.tsx';
import { VoiceWordList } from './voice-word-list.tsx';

/** The words that Voice should know, and how people like theirs polished. */
export function VoiceWordsSection() {
  const { data: words, error, isPending } = useVoiceWords();
  // Words that are there win over an error, so both panels stay on the screen even if `error` is
  // set too. With no words, it is either still loading or it failed.
  if (!words) return isPending ? <SkeletonRows rows={4} /> : <ErrorNotice error={error} />;
  // `canManageTeam` decides the form, the starter packs, the row buttons and the wording of the
  // team panel. The panel of own words does not look at it.
  const { team, mine, limits, canManageTeam } = words;
  return (
    <>
      <section tabIndex={-1} className={classes(panel.panel, panel.form)}>
        <h2>{translate('Team words')}</h2>
        <p>
          {translate(
            'Add names, brands and trade words Voice gets wrong. If a word is not said the way it is written, add how it sounds.',
          )}{' '}
          {canManageTeam
            ? translate('Team words are used for everyone here.')
            : translate('Team words are used for everyone here; an Owner or Administrator changes them.')}
        </p>
        {canManageTeam && (
          <>
            <AddVoiceWordForm scope="team" />
            <StarterPackPicker />
          </>
        )}
        <VoiceWordList
          scope="team"
          words={team}
          canRemove={canManageTeam}
          limits={{ words: limits.team, sounds: limits.teamSounds }}
          empty={translate('No team words yet.')}
        />
      </section>
      <section tabIndex={-1} className={classes(panel.panel, panel.form)}>
        <h2>{translate('My words')}</h2>
        <p>{translate('Only for your own dictation, as well as the team’s.')}</p>
        <AddVoiceWordForm scope="mine" />
        <VoiceWordList
          scope="mine"
          words={mine}
          canRemove
          limits={{ words: limits.mine, sounds: limits.mineSounds }}
          empty={translate('No words of your own yet.')}
        />
      </section>
      <PolishSettingsCard />
    </>
  );
}
