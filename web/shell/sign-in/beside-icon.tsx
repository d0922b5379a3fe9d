import type { ReactNode } from 'react';
import style from './sign-in.module.css';

/** What the person should read before they go on. */
export function BesideIcon({ icon, children }: { icon: ReactNode; children: ReactNode }) {
  return (
    <div className={style.beside}>
      {icon}
      <p>{children}</p>
    </div>
  );
}
