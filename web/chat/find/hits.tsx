/** What the lists of found things share. */
import { MessageSquareShare, MessageSquareText } from 'lucide-react';
import type { SharedItem } from '#shared/records/chat.ts';
import { Ago } from '#web/foundation/ago.tsx';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './find.module.css';

/** Where a message stands that was found. */
export type Hit = Pick<SharedItem, 'messageId' | 'seq' | 'parentId'>;
export type ShowHit = (hit: Hit) => void;

/**
 * A missing `by` still gets a byline, with "Someone" in its place.
 */
export function HitByline({ hit: { by, at, parentId } }: { hit: SharedItem }) {
  return (
    <span className={style.byline}>
      <span dir="auto">{by ?? translate('Someone')}</span> · <Ago time={at} />
      {parentId && <InThreadMark />}
    </span>
  );
}

/**
 * The dot is part of the mark, so callers put it straight after the time with no separator of
 * their own. It is written as a string because JSX would drop the spaces at the ends of the line.
 */
export const InThreadMark = () => (
  <>
    {' · '}
    <MessageSquareText /> {translate('in a thread')}
  </>
);

/**
 * `what` goes into the label only, which tells apart several of these buttons in one list. The
 * title is the same for each.
 */
export const ShowMessageButton = ({ hit, what, onShow }: { hit: Hit; what: string; onShow: ShowHit }) => (
  <IconButton
    size="sm"
    label={translate('Show the message with {what}', { what })}
    title={translate('Show the message')}
    icon={<MessageSquareShare className="icon-flip" />}
    onClick={() => onShow(hit)}
  />
);

/**
 * Just the part of an infinite query's result that the button needs, so lists with different page
 * types can share it.
 */
type Pages = { hasNextPage: boolean; isFetchingNextPage: boolean; fetchNextPage: () => Promise<unknown> };

export const ShowMoreButton = ({ pages }: { pages: Pages }) =>
  pages.hasNextPage && (
    <Button
      variant="secondary"
      size="sm"
      busy={pages.isFetchingNextPage}
      onClick={() => void pages.fetchNextPage()}
    >
      {translate('Show more')}
    </Button>
  );
