/*
 * Draws the line above a message with its author, origin, time and badges. `MessageHead` puts them
 * in order and leaves room at the end for what the row passes as children. `Origin` names at most
 * one source.
 */
import { Pin } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import { wholeDate } from '#web/foundation/ago.tsx';
import { shortTimeText } from '#web/foundation/format.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import { ShownTag } from '#web/help/public/shown-tag.tsx';
import { authorName } from '../public/author-name.ts';
import style from './message-row.module.css';

/** Who wrote it and when. `children` tell of its way. */
export function MessageHead({ message, children }: { message: ChatMessage; children?: ReactNode }) {
  const { id, at, pinned, urgent } = message;
  return (
    <div className={style.head}>
      <b dir="auto">{authorName(message)}</b>
      <Origin message={message} />
      <time {...wholeDate(at)}>{shortTimeText(at)}</time>
      <ShownTag kind="message" itemId={id} />
      {pinned && (
        <Badge tone="sky" quiet>
          <Pin />
          {translate('Pinned')}
        </Badge>
      )}
      {urgent && <UrgentBadge />}
      {children}
    </div>
  );
}

/**
 * Exported because compact rows have no head and show this badge by themselves.
 */
export const UrgentBadge = () => <Badge tone="bad">{translate('Urgent')}</Badge>;

/** Where it comes from, when that is not the team. */
function Origin({ message: { author, app, email, kind } }: { message: ChatMessage }) {
  // The first match wins: a guest is called a guest even if an app is set too.
  if (author?.guest) return <small>{translate('Guest')}</small>;
  if (author?.developer) return <small>{translate('Halvo Developer')}</small>;
  if (app) {
    return (
      <small title={translate('Posted by an app connected under Settings, Apps and API')}>
        {translate('App')}
      </small>
    );
  }
  if (kind !== 'email') return null;
  // Without a `fromName` the label is only “Email”, and the address stays in the title. With a
  // name, the label spells out the address, so that the name alone does not have to be believed.
  const from = email?.from;
  return (
    <small title={from}>
      {from && email.fromName ? translate('Email from {from}', { from }) : translate('Email')}
    </small>
  );
}
