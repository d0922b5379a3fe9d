/*
 * Adds a ready-made list of words for the chosen trade. The picker holds just the key of the pack;
 * the server answers with the new word list and how many were added, which go to the words query
 * and the toast.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { WORD_PACKS, type WordPack } from '#shared/vocabulary/word-packs.ts';
import { addWordPack, voiceWordsQuery } from '#web/foundation/dictation/queries.ts';
import { showAnswer } from '#web/foundation/query-cache.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './voice-page.module.css';

/** Adds the words of a whole trade to the team's list. */
export function StarterPackPicker() {
  const toast = useToast();
  // Starts on the first pack, so the button has something to send without a choice. WORD_PACKS
  // must therefore not be empty.
  const [pack, setPack] = useState<WordPack>(WORD_PACKS[0].key);
  const adding = useMutation({
    mutationFn: addWordPack,
    // The toast follows the server's count and not the size of the pack: a pack of which one word
    // is new gives "Added 1 word", and 0 says that all were there.
    onSuccess: ({ added, ...words }) => {
      void showAnswer(voiceWordsQuery, words);
      if (added === 0) toast(translate('They are all on the list already'));
      else
        toast(added === 1 ? translate('Added 1 word') : translate('Added {count} words', { count: added }));
    },
  });
  return (
    <div className={style.add}>
      <div className={style.pack}>
        <Select
          label={translate('Start with a list for your trade')}
          value={pack}
          onChange={({ target }) => setPack(target.value as WordPack)}
        >
          {WORD_PACKS.map(({ key, name, words }) => (
            <option key={key} value={key}>
              {translate('{name} ({count} words)', { name: translate(name), count: words.length })}
            </option>
          ))}
        </Select>
        <Button variant="ghost" busy={adding.isPending} onClick={() => adding.mutate(pack)}>
          {translate('Add these words')}
        </Button>
      </div>
      <ErrorNotice error={adding.error} />
    </div>
  );
}
