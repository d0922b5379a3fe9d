/*
 * Shows one answer of the assistant as a row of its conversation: the parsed text first, then
 * videos, pictures and articles, then the ways out when it was no help. Whether those ways out
 * appear is decided from the chat's state by the functions in `help-chat-state.ts`; pressing them
 * calls back into the chat, whose new state then renders this row again.
 */
import { useMemo } from 'react';
import type { HelpTurn } from '#shared/records/help.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, PlainButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { ShotCard } from '../material/shot-card.tsx';
import { VideoCard } from '../material/video-card.tsx';
import { HelpBlocks } from '../text/help-blocks.tsx';
import { parseHelpBlocks } from '../text/help-text.ts';
import { AssistantRow } from './assistant-row.tsx';
import style from './help-chat.module.css';
import { offersDidntWork, offersPerson } from './help-chat-state.ts';
import type { HelpChatting } from './use-help-chat.ts';

type AssistantTurnProps = {
  turn: HelpTurn;
  chat: HelpChatting;
  name: string;
  /**
   * Called both by links within the text and by the list of articles below it.
   */
  onArticle: (slug: string) => void;
};

/** An answer with all that goes with it, and what to do when it does not help. */
export function AssistantTurn({ turn, chat, name, onArticle }: AssistantTurnProps) {
  const { state, askPerson, isHandingOver, tryAgain } = chat;
  const { id, text: words, videos, shots, articles } = turn;
  // Parsed again only when the words change, not on other renders, such as those that a change in
  // the chat brings.
  const blocks = useMemo(() => parseHelpBlocks(words), [words]);
  // True for the one answer that is being retried. The button is disabled for any running retry,
  // but its label changes for this turn alone.
  const isRetried = state.retrying === id;
  return (
    <AssistantRow name={name} turnId={id}>
      <HelpBlocks blocks={blocks} open={onArticle} />
      {videos.map((video) => (
        <VideoCard key={video.id} video={video} />
      ))}
      {shots.map((shot) => (
        <ShotCard key={shot.id} shot={shot} />
      ))}
      {articles.length > 0 && (
        <ul aria-label={translate('Help articles')} className={style.articles}>
          {articles.map(({ slug, title, summary }) => (
            <li key={slug}>
              <button type="button" onClick={() => onArticle(slug)}>
                <b>{title}</b>
                {summary && <small>{summary}</small>}
              </button>
            </li>
          ))}
        </ul>
      )}
      {offersPerson(state, turn) && (
        <div className={style.offer}>
          <p>
            {translate(
              'This one needs a person. Halvo Support can take it from here: they will see this chat and reply here.',
            )}
          </p>
          <Button busy={isHandingOver} onClick={() => void askPerson()}>
            {translate('Ask Halvo Support')}
          </Button>
        </div>
      )}
      {offersDidntWork(state, turn) && (
        <div>
          <PlainButton
            className={text.link}
            disabled={state.retrying !== null}
            onClick={() => void tryAgain(id)}
          >
            {isRetried ? translate('Trying again…') : translate("That didn't work")}
          </PlainButton>
        </div>
      )}
    </AssistantRow>
  );
}
