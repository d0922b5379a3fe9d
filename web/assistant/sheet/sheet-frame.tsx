import { Shirt, X } from 'lucide-react';
import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import type { SibboStatus } from '#shared/records/sibbo.ts';
import { inEnglish } from '#shared/words.ts';
import { isLetter } from '#web/foundation/compose/takes-typing.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { useMe } from '#web/foundation/me.tsx';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { SibboWardrobe } from '../figure/wardrobe.tsx';
import { useMascotOutfit, useSibboCalm } from '../figure/wearing.ts';
import type { SibboPlace } from '../talk/place.ts';
import style from './sibbo-sheet.module.css';
import { Stage, type StageState } from './stage.tsx';

export type SheetProps = {
  status: SibboStatus;
  place: SibboPlace | null;
  inCall: boolean;
  onClose: () => void;
  /** Of its heading, which names the dialog. */
  titleId: string;
};

export type SheetRefs = {
  heading: RefObject<HTMLHeadingElement | null>;
  /** Where one asks. Whoever begins to type is there. */
  box: RefObject<HTMLTextAreaElement | null>;
  /** What scrolls. */
  body: RefObject<HTMLDivElement | null>;
  /** Puts the focus where it is not lost when what had it goes. */
  focusHead: () => void;
};

export function useSheetRefs(): SheetRefs {
  const heading = useRef<HTMLHeadingElement>(null);
  const box = useRef<HTMLTextAreaElement>(null);
  const body = useRef<HTMLDivElement>(null);
  return { heading, box, body, focusHead: () => heading.current?.focus({ preventScroll: true }) };
}

type SheetFrameProps = {
  refs: SheetRefs;
  titleId: string;
  isDressing: boolean;
  /** Missing where one cannot dress the figure now. */
  onDress?: ((isDressing: boolean) => void) | undefined;
  onClose: () => void;
  stage: StageState;
  /** The figure's, in pixels. The smallest one stands beside its words. */
  size: 48 | 64 | 132;
  /** Buttons of its head. */
  buttons?: ReactNode;
  children: ReactNode;
};

/** What all that one does with Sibbo stands in: the head, the figure, and its wardrobe. */
export function SheetFrame({
  refs,
  titleId,
  isDressing,
  onDress,
  onClose,
  stage,
  size,
  ...rest
}: SheetFrameProps) {
  const { user } = useMe().me;
  const { outfit } = useMascotOutfit(user.id);
  const isCalm = useSibboCalm();
  const { heading, box, body, focusHead } = refs;
  useEffect(() => {
    const { current } = heading;
    current?.focus({ preventScroll: true });
    const type = (event: KeyboardEvent) => {
      if (isLetter(event)) box.current?.focus({ preventScroll: true });
    };
    current?.addEventListener('keydown', type);
    return () => current?.removeEventListener('keydown', type);
  }, [heading, box]);
  const dress = (isOn: boolean) => {
    onDress?.(isOn);
    focusHead();
  };
  return (
    <div className={style.sheet}>
      <i className={style.grip} aria-hidden="true" />
      <header className={style.head}>
        <h2 id={titleId} ref={heading} tabIndex={-1}>
          {isDressing ? translate('Dress up Sibbo') : inEnglish('Sibbo')}
        </h2>
        {rest.buttons}
        {onDress && !isDressing && (
          <IconButton label={translate('Dress up Sibbo')} icon={<Shirt />} onClick={() => dress(true)} />
        )}
        <IconButton label={inEnglish('Close')} icon={<X />} onClick={onClose} />
      </header>
      <div ref={body} className={style.body}>
        <div className={classes(style.stage, size === 48 && style.small, size === 64 && style.middle)}>
          <Stage {...stage} {...{ isDressing, isCalm, outfit, size }} userId={user.id} />
        </div>
        {isDressing ? (
          <SibboWardrobe userId={user.id} {...{ outfit, isCalm }} onDone={() => dress(false)} />
        ) : (
          rest.children
        )}
      </div>
    </div>
  );
}
