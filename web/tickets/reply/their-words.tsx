import { Notice } from '#web/foundation/ui/notice.tsx';
import style from './their-words.module.css';

/** What a colleague saved since one began to change the same text. `about`: what becomes of it. */
export const TheirWords = ({ about, text }: { about: string; text: string }) => (
  <Notice kind="warn">
    <p>{about}</p>
    <p className={style.words} dir="auto">
      {text}
    </p>
  </Notice>
);
