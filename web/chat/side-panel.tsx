import { X } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { dropAreaMark } from '#web/files/public/sending/drop-area.ts';
import text from '#web/foundation/look/text.module.css';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { isFocusLost } from '#web/foundation/ui/lost-focus.ts';
import style from './conversation/conversation.module.css';

type ChatSidePanelProps = {
  /** What it is: "Thread". */
  label: string;
  /** "Close thread" */
  closeLabel: string;
  title: string;
  sub?: ReactNode;
  onClose: () => void;
  children: ReactNode;
};

/** Then too little of the conversation is left to see where something in the panel leads. */
export const takesTheRoom = (): boolean => matchMedia('(max-width: 1100px)').matches;

/** What stands beside a conversation, or over it where there is no room. */
export function ChatSidePanel({ label, closeLabel, title, sub, onClose, children }: ChatSidePanelProps) {
  const heading = useRef<HTMLHeadingElement>(null);
  const [opener] = useState(() => document.activeElement);
  useEffect(() => {
    const focused = () => document.activeElement;
    // A composer in the panel may have taken the focus already.
    if (focused() === opener) heading.current?.focus({ preventScroll: true });
    return () => {
      // Whoever closes the panel goes on where they opened it.
      if (isFocusLost() && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, [opener]);
  useEscape(onClose);
  return (
    <aside aria-label={label} className={style.panel} {...dropAreaMark}>
      <header className={style.head}>
        <div className={style.title}>
          <h2 ref={heading} tabIndex={-1} dir="auto" className={text.clip} title={title}>
            {title}
          </h2>
          {sub && <p className={text.clip}>{sub}</p>}
        </div>
        <IconButton label={closeLabel} icon={<X />} onClick={onClose} />
      </header>
      {children}
    </aside>
  );
}

/** Unless the key meant something else: a menu, a picker, a dialog over the page. */
function useEscape(onEscape: () => void): void {
  const press = useEffectEvent((event: KeyboardEvent) => {
    const isTaken = event.defaultPrevented || event.isComposing || document.querySelector('dialog[open]');
    if (event.key === 'Escape' && !isTaken) onEscape();
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => press(event);
    addEventListener('keydown', listen);
    return () => removeEventListener('keydown', listen);
  }, []);
}
