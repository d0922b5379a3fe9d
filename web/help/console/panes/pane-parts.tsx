/** What the panes have in common. */
import type { ReactNode } from 'react';
import { evenTimeText, formatDateTime, isSameDay } from '#web/foundation/format.ts';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate, withDots } from '#web/foundation/words.ts';
import style from './panes.module.css';

export const VisitPaneHead = ({ title, children }: { title: string; children?: ReactNode }) => (
  <header className={style.head}>
    <h2>{title}</h2>
    {children}
  </header>
);

type VisitQueryViewProps<Data> = {
  query: { data: Data | undefined; error: unknown };
  children: (data: Data) => ReactNode;
};

/** What was read stays when it cannot be read again. */
export function VisitQueryView<Data>({ query: { data, error }, children }: VisitQueryViewProps<Data>) {
  if (data !== undefined) return children(data);
  return error ? <ErrorNotice error={error} /> : <SkeletonRows />;
}

type MoreProps = {
  query: { hasNextPage: boolean; isFetchingNextPage: boolean; fetchNextPage: () => unknown };
};

/** Goes on where a list ends. */
export const ShowOlder = ({ query: { hasNextPage, isFetchingNextPage, fetchNextPage } }: MoreProps) =>
  hasNextPage && (
    <p className={style.more}>
      <Button variant="secondary" size="sm" busy={isFetchingNextPage} onClick={() => void fetchNextPage()}>
        {translate('Show older')}
      </Button>
    </p>
  );

/** The first letter, or "?". */
export const visitInitials = (text: string): string => /\S/u.exec(text)?.[0].toLocaleUpperCase() ?? '?';

type LetterAvatarProps = { name: string; square?: boolean; size?: number };

export const LetterAvatar = ({ name, square = false, size = 36 }: LetterAvatarProps) => (
  <Avatar name={visitInitials(name)} seed={name} square={square} size={size} />
);

/** When something happened: the time on the clock, and the day where that is not today. */
export const timeSeen = (time: string): string =>
  isSameDay(time, new Date().toISOString()) ? evenTimeText(time) : formatDateTime(time);

/** Facts in one line, without those that are missing. */
export const joined = (...facts: readonly (string | null | undefined | false)[]): string => withDots(facts);
