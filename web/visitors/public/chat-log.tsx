import type { ComponentProps, ReactNode } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import style from './chat-log.module.css';

/** The messages of a chat. It scrolls within itself, and new ones are read out. */
export function ChatLog({ className, ...attributes }: ComponentProps<'div'> & { 'aria-label': string }) {
  return (
    <div
      {...attributes}
      role="log"
      aria-live="polite"
      // Whoever has no mouse scrolls it by the keyboard.
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
      tabIndex={0}
      className={classes(style.log, className)}
    />
  );
}

type ChatBubbleProps = {
  /** Written by the person who looks at it. */
  own?: boolean;
  /** Whose words it is, above it. */
  who?: ReactNode;
  /** A small line below it, such as that it is still being sent. */
  note?: ReactNode;
  children: ReactNode;
} & Omit<ComponentProps<'div'>, 'children'>;

export function ChatBubble({ own = false, who, note, children, className, ...attributes }: ChatBubbleProps) {
  return (
    <div {...attributes} className={classes(style.message, own && style.own, className)}>
      {who && <span className={style.who}>{who}</span>}
      <div className={style.bubble}>{children}</div>
      {note && <span className={style.note}>{note}</span>}
    </div>
  );
}
