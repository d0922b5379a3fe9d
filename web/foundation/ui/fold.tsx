import { ChevronRight } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import style from './fold.module.css';

/** A part of a card that can be put away. `startsOpen` counts only when it is first shown. */
export function Fold({
  title,
  startsOpen = false,
  children,
}: {
  title: ReactNode;
  startsOpen?: boolean;
  children: ReactNode;
}) {
  const [isOpen, setOpen] = useState(startsOpen);
  return (
    <details
      className={style.fold}
      open={isOpen}
      onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
    >
      <summary>
        <ChevronRight className="icon-flip" />
        {title}
      </summary>
      <div>{children}</div>
    </details>
  );
}
