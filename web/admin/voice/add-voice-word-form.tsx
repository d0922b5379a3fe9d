/*
 * Takes a word and, if wanted, how it sounds, and adds it to the list named by scope. The two
 * fields live in an unsent draft kept per scope. A submit sends that draft, puts the returned list
 * into the words query, tells the outcome in a toast and readies the form for the next word. The
 * choice to add it in other organizations too is offered only to people who have more than one.
 */
import { useMutation } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import type { VoiceWordScope } from '#shared/records/voice.ts';
import { inEnglish } from '#shared/words.ts';
import { addVoiceWord, voiceWordsQuery } from '#web/foundation/dictation/queries.ts';
import { voiceWordOutcomeText, wordField } from '#web/foundation/dictation/word-texts.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { showAnswer } from '#web/foundation/query-cache.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './voice-page.module.css';

const NOTHING = { word: '', sound: '' };

/** Adds one word to the team's list or to the person's own. */
export function AddVoiceWordForm({ scope }: { scope: VoiceWordScope }) {
  const toast = useToast();
  const first = useRef<HTMLInputElement>(null);
  const hasOthers = useMe().me.organizations.length > 1;
  // The scope is part of the key, so the team form and the personal form keep separate drafts:
  // voice-word.team does not overwrite the other.
  const { form: typed, change, store } = useUnsentForm(`voice-word.${scope}`, NOTHING);
  // Not part of the draft and not cleared after a success, so the tick stays for the next word but
  // is lost when the form unmounts.
  const [everywhere, setEverywhere] = useState(false);
  const adding = useMutation({
    // A word " Siobhan " with a sound of two spaces is sent as text "Siobhan" and soundsLike null.
    // Spreading false adds nothing, so everywhere is left out of the request unless it is offered
    // and ticked.
    mutationFn: ({ word, sound }: typeof typed) =>
      addVoiceWord({
        text: word.trim(),
        soundsLike: sound.trim() || null,
        scope,
        ...(hasOthers && everywhere && { everywhere }),
      }),
    // The outcome fields are split off, and the rest of the answer is what the words query stores.
    // The toast names the word that was sent, since the field may hold another by now.
    onSuccess: ({ outcome, elsewhere, ...words }, sent) => {
      void showAnswer(voiceWordsQuery, words);
      toast(voiceWordOutcomeText({ outcome, elsewhere }, sent.word.trim(), scope));
      // Whoever types the next word already goes on with that.
      store.set((now) => (now === sent ? NOTHING : now));
      first.current?.focus();
    },
  });
  // Typing clears an old error. The reset must stay behind that condition: during a pending
  // request it would drop the pending state, and a second submit could pass.
  const type = (more: Partial<typeof typed>) => {
    change(more);
    if (adding.error) adding.reset();
  };
  const isTeam = scope === 'team';
  return (
    <form
      noValidate
      className={style.add}
      onSubmit={(event) => {
        event.preventDefault();
        // Passes the draft object itself, because the success handler compares it by identity with
        // the current one. With a copy that comparison would fail, and the form would stay filled
        // after the word was added.
        if (typed.word.trim() !== '' && !adding.isPending) adding.mutate(typed);
      }}
    >
      <div className={panel.two}>
        <TextField
          {...wordField}
          ref={first}
          label={translate('Word')}
          placeholder={isTeam ? inEnglish('Hyundai') : inEnglish('Siobhan')}
          value={typed.word}
          onChange={({ target }) => type({ word: target.value })}
        />
        <TextField
          {...wordField}
          optional
          label={translate('Sounds like')}
          placeholder={isTeam ? inEnglish('Hun day') : inEnglish('Shivawn')}
          value={typed.sound}
          onChange={({ target }) => type({ sound: target.value })}
        />
      </div>
      {hasOthers && (
        <label className={controls.choice}>
          <input
            type="checkbox"
            checked={everywhere}
            onChange={({ target }) => setEverywhere(target.checked)}
          />
          <span>
            {translate('Also in my other organizations')}
            <small>
              {isTeam
                ? translate('On the team’s list in each one where you are an Owner or Administrator.')
                : translate('On your own list in each of them.')}
            </small>
          </span>
        </label>
      )}
      <ErrorNotice error={adding.error} />
      <footer>
        <Button type="submit" variant="secondary" busy={adding.isPending} disabled={typed.word.trim() === ''}>
          {translate('Add')}
        </Button>
      </footer>
    </form>
  );
}
