/*
 * Builds the controls for drawing in layers: the colour choices turn the palette into general
 * choices, which become a labelled group of toggle buttons. Nothing here keeps state. The caller
 * passes what is chosen and hears of a press through `onPick`, so a button shows as pressed only
 * once the caller passes the new choice back.
 */
import type { ComponentProps, ReactNode } from 'react';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { markPalette } from '../pages/marks.ts';
import style from './tool-bar.module.css';

type ToolBarProps = { label: string; className?: string | undefined; children: ReactNode };

/** What one draws with. */
export const ToolBar = ({ label, className, children }: ToolBarProps) => (
  <div role="toolbar" aria-label={label} className={classes(style.tools, className)}>
    {children}
  </div>
);

type ToolChoicesProps<Id> = {
  label: string;
  /**
   * The ids must differ, since each is also the React key of its button.
   */
  choices: readonly { id: Id; name: string; sign: ReactNode }[];
  /**
   * Compared with `===`: a value that matches no id, such as a colour in other letter case, leaves
   * all buttons unpressed.
   */
  chosen: Id;
  onPick: (id: Id) => void;
};

/** Tools that belong together. */
export const ToolGroup = ({ label, children }: { label: string; children: ReactNode }) => (
  <div role="group" aria-label={label}>
    {children}
  </div>
);

/**
 * The button's own `name` attribute gives way to the label. Other attributes are spread last, so a
 * `title` or a handler given here replaces the default, including one that keeps the focus.
 */
type ToolButtonProps = Omit<ComponentProps<'button'>, 'name'> & {
  /** Also its tooltip, unless that says more. */
  name: string;
};

/** A press leaves the focus where somebody types. */
export const ToolButton = ({ name, ...attributes }: ToolButtonProps) => (
  <PlainButton {...keepFocusProps} aria-label={name} title={name} {...attributes} />
);

/** Buttons of which one is pressed. */
export const ToolChoices = <Id extends string | number>({
  label,
  choices,
  chosen,
  onPick,
}: ToolChoicesProps<Id>) => (
  <ToolGroup label={label}>
    {choices.map(({ id, name, sign }) => (
      <ToolButton key={id} name={name} aria-pressed={id === chosen} onClick={() => onPick(id)}>
        {sign}
      </ToolButton>
    ))}
  </ToolGroup>
);

/** `chosen`: the colour itself. */
export const ColourChoices = ({ chosen, onPick }: Pick<ToolChoicesProps<string>, 'chosen' | 'onPick'>) => (
  <ToolChoices
    label={translate('Colour')}
    choices={markPalette.map(({ name, value }) => ({
      id: value,
      name: translate(name),
      sign: <i style={{ background: value }} />,
    }))}
    {...{ chosen, onPick }}
  />
);
