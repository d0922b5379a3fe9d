import { type ReactNode, useEffect } from 'react';
import { inEnglish } from '#shared/words.ts';
import { productName, productTag } from '../api.ts';
import { classes } from '../look/classes.ts';
import { whenIdle } from '../when-idle.ts';
import { unmarked } from '../words.ts';
import button from './button.module.css';
import style from './page.module.css';

export function useDocumentTitle(title: string): void {
  useEffect(
    () =>
      whenIdle(() => {
        // Browsers name a printed file after it.
        document.title = unmarked(`${title} · ${productName()}`);
      }),
    [title],
  );
}

type PageHeadProps = { title: string; eyebrow?: ReactNode; lead?: ReactNode; actions?: ReactNode };

/** The head of a page. Its heading takes the focus when the page opens. */
export function PageHead({ title, eyebrow, lead, actions }: PageHeadProps) {
  useDocumentTitle(title);
  return (
    <div className={style.head}>
      <div>
        {eyebrow && <p className={style.eyebrow}>{eyebrow}</p>}
        <h1 tabIndex={-1}>{title}</h1>
        {lead && <p className={style.lead}>{lead}</p>}
      </div>
      {actions && <div className={classes(style.actions, button.atPageHead)}>{actions}</div>}
    </div>
  );
}

type AuthCardProps = {
  title: string;
  /** Whoever opens it knows the company that sent them here, and has never heard of the app. */
  forCustomers?: boolean;
  children: ReactNode;
};

/** A page of one centred card, such as the sign-in. */
export function AuthCard({ title, forCustomers = false, children }: AuthCardProps) {
  useDocumentTitle(title);
  return (
    <main className={style.auth}>
      <div className={style.card}>
        {!forCustomers && <Wordmark />}
        <h1 tabIndex={-1}>{title}</h1>
        {children}
        {forCustomers && (
          <footer>
            <Wordmark small />
          </footer>
        )}
      </div>
    </main>
  );
}

/** The mark above the name; `small` puts them in one line. */
export function Wordmark({ small = false }: { small?: boolean }) {
  return (
    <span className={classes(style.wordmark, small && style.small)}>
      <svg viewBox="0 0 24 24" aria-hidden="true">
        <path d="M7.2 2.3h9.6a5.2 5.2 0 0 1 5.2 5.2v5.8a5.2 5.2 0 0 1-5.2 5.2h-3.7l-4.7 3.7c-.75.6-1.8.07-1.8-.85v-2.9A5.2 5.2 0 0 1 2 13.3V7.5a5.2 5.2 0 0 1 5.2-5.2Z" />
        <path d="m7.3 8.3 3.7 3.7a1.4 1.4 0 0 0 2 0l3.7-3.7" />
      </svg>
      <span>
        {inEnglish('Halvo')} <span>{productTag()}</span>
      </span>
    </span>
  );
}
