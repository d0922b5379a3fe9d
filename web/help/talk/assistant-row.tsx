import type { ReactNode } from 'react';
import { inEnglish } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import style from './help-chat.module.css';

/** The assistant's sign: the first letter of its name. */
export const HelpAvatar = () => (
  <span className={style.avatar} aria-hidden="true">
    {inEnglish('F')}
  </span>
);

/** Who speaks: a machine or somebody at Halvo Support. */
export const SpeakerTag = ({ kind }: { kind: 'ai' | 'person' }) => (
  <span className={style.tag}>
    {kind === 'ai' ? translate('AI') : translate('person')}
    {kind === 'ai' && <span className={text.hidden}> {translate('assistant')}</span>}
  </span>
);

type AssistantRowProps = {
  name: string;
  /** It is still writing. */
  quiet?: boolean;
  /** By which the log finds its beginning. */
  turnId?: string;
  children: ReactNode;
};

export function AssistantRow({ name, quiet = false, turnId, children }: AssistantRowProps) {
  return (
    <div className={classes(style.assistant, quiet && style.quiet)} data-turn={turnId}>
      <HelpAvatar />
      <div>
        <p className={style.who}>
          {name} <SpeakerTag kind="ai" />
        </p>
        <div className={style.said}>{children}</div>
      </div>
    </div>
  );
}

/** Three dots, and for those who do not see them what they mean. */
export const Typing = ({ name, label }: { name: string; label: string }) => (
  <AssistantRow name={name} quiet>
    <span className={style.dots} aria-hidden="true">
      <i />
      <i />
      <i />
    </span>
    <span className={text.hidden}>{label}</span>
  </AssistantRow>
);
