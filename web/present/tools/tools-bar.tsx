/*
 * Draws the presenter's foldable row of tools and turns each click into a callback or a message to
 * the session. Ink, open ring and grid belong to the parent and come in as props, while the
 * folding and the last shape picked are kept here. Whether the screen is black, a document is open
 * and marks exist is read from the session's store. Slide commands go out through session.present,
 * and the Black screen button changes its look only when the store says so.
 */
import {
  ArrowUpRight,
  ChevronDown,
  ChevronUp,
  Circle,
  Eraser,
  FileDown,
  Highlighter,
  LayoutGrid,
  type LucideIcon,
  MonitorOff,
  Pen,
  Pointer,
  Slash,
  Square,
  Trash2,
  Tv,
} from 'lucide-react';
import { useState } from 'react';
import { type Word, wordKey } from '#shared/words.ts';
import { markPalette } from '#web/files/public/pages/marks.ts';
import type { SlideInkTool } from '#web/files/public/slides/slide-ink.ts';
import { ToolBar, ToolButton, ToolGroup } from '#web/files/public/slides/tool-bar.tsx';
import { nativeHost } from '#web/foundation/host.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useStorePart } from '#web/foundation/store.ts';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import type { PresenterSession } from '../presenting/presenter-session.ts';
import type { PresenterInk } from '../stage/stage.tsx';
import { RadialMenu } from './radial-menu.tsx';
import style from './tools-bar.module.css';
import { useVerticalDrag } from './use-vertical-drag.ts';

/**
 * The ink tools that share the one Shapes button. The others have buttons of their own.
 */
type Shape = 'arrow' | 'line' | 'rect' | 'ellipse';

/**
 * Their order is the order round the ring: with four of them the steps are 90 degrees, from Arrow
 * at -90 to Circle at 180. The names are keys for translate, which runs at render.
 */
export const presenterShapes: readonly { id: Shape; name: Word; Icon: LucideIcon }[] = [
  { id: 'arrow', name: wordKey('Arrow'), Icon: ArrowUpRight },
  { id: 'line', name: wordKey('Line'), Icon: Slash },
  { id: 'rect', name: wordKey('Rectangle'), Icon: Square },
  { id: 'ellipse', name: wordKey('Circle'), Icon: Circle },
];
/**
 * Tells whether the tool in hand came from the ring, so that the Shapes button shows as pressed
 * for any of the four.
 */
const isShape = (tool: SlideInkTool): tool is Shape => presenterShapes.some(({ id }) => id === tool);

/**
 * The eraser is not among these, because its button stands after the shapes. The lookup of the
 * grip's icon therefore has to name it separately.
 */
const PENS: readonly { id: SlideInkTool; name: Word; Icon: LucideIcon }[] = [
  { id: 'laser', name: wordKey('Laser pointer'), Icon: Pointer },
  { id: 'pen', name: wordKey('Pen'), Icon: Pen },
  { id: 'highlight', name: wordKey('Highlighter'), Icon: Highlighter },
];

/**
 * Starts with the second colour of the palette. The fallback is there because an index into the
 * palette may find nothing.
 */
export const FIRST_INK: PresenterInk = { tool: 'laser', color: markPalette[1]?.value ?? '' };

/** The ring of choices that is open. */
export type OpenRing = 'shapes' | 'colour' | null;

type ToolsBarProps = {
  session: PresenterSession;
  ink: PresenterInk;
  /**
   * Takes tool and colour together. Whoever changes one has to pass the other along as it was, or
   * it would be lost.
   */
  onInk: (ink: PresenterInk) => void;
  /**
   * One value for both menus, so opening one closes the other: with 'shapes' open, a click on the
   * colour button sets 'colour', and the shapes ring goes.
   */
  ring: OpenRing;
  onRing: (ring: OpenRing) => void;
  isGrid: boolean;
  onGrid: (isGrid: boolean) => void;
  /**
   * Used only in the browser. Under a native host the button is not drawn, and a hint below the
   * bar can take its place.
   */
  onTv: () => void;
  /**
   * While isCopying holds, the save button is disabled and shows a spinner, so a second click
   * cannot start another copy.
   */
  copying: { isCopying: boolean; copy: () => void };
};

/** What the presenter points and draws with, and what becomes of the slide. */
export function ToolsBar(props: ToolsBarProps) {
  const { session, ink, onInk, ring, onRing, isGrid, onGrid, onTv, copying } = props;
  const [isFolded, setFolded] = useState(false);
  // Outlives a change of tool. After Rectangle and then Pen, the Shapes button still shows the
  // square but is no longer pressed, and its ring opens with the focus on Rectangle.
  const [lastShape, setLastShape] = useState<Shape>('arrow');
  const isBlack = useStorePart(session.store, ({ state }) => state.black);
  // Without a document there is no slide to act on, so the slide buttons that depend on one are
  // disabled.
  const isOpen = useStorePart(session.store, ({ doc }) => doc !== null);
  // Reduced to a yes or no, as the save button needs only to know whether there is at least one
  // entry.
  const hasMarks = useStorePart(session.store, ({ state }) => Object.keys(state.marks).length > 0);
  // Sets the state by direction instead of toggling it, so dragging down a bar that is already
  // folded leaves it folded. The handlers also swallow the click after a drag, which would
  // otherwise toggle the bar straight back.
  const drag = useVerticalDrag((way) => setFolded(way === 'down'));
  const { tool, color } = ink;
  const ShapeIcon = presenterShapes.find(({ id }) => id === lastShape)?.Icon ?? ArrowUpRight;
  // Stands on the grip while the bar is folded, so the presenter still sees which tool is in hand.
  // Pens and shapes are looked up in their lists, the eraser is added by hand, and anything else
  // gets the pointer.
  const ToolIcon =
    [...PENS, ...presenterShapes].find(({ id }) => id === tool)?.Icon ??
    (tool === 'eraser' ? Eraser : Pointer);
  // Reads the slide number at the moment of the click. The bar does not follow the number in the
  // store, so a value taken at render could be that of an earlier slide.
  const clear = () => session.present({ t: 'clear', slide: session.store.get().state.slide });
  const Fold = isFolded ? ChevronUp : ChevronDown;
  const gripName = isFolded ? translate('Show the tools') : translate('Hide the tools');
  return (
    <div className={classes(style.bar, isFolded && style.folded)}>
      <button
        type="button"
        aria-label={gripName}
        title={gripName}
        aria-expanded={!isFolded}
        className={style.grip}
        {...drag}
        onClick={() => setFolded(!isFolded)}
      >
        {isFolded && <ToolIcon />}
        <Fold />
      </button>
      <ToolBar label={translate('Presenter tools')} className={classes(isFolded && style.away)}>
        <ToolGroup label={translate('Tools')}>
          {PENS.map(({ id, name, Icon }) => (
            <ToolButton
              key={id}
              name={translate(name)}
              aria-pressed={tool === id}
              onClick={() => onInk({ tool: id, color })}
            >
              <Icon />
            </ToolButton>
          ))}
          <RadialMenu
            label={translate('Shapes')}
            items={presenterShapes.map(({ id, name, Icon }) => ({
              id,
              label: translate(name),
              icon: <Icon />,
            }))}
            value={lastShape}
            onPick={(shape) => {
              // Both are needed: the first keeps the button's icon for later, the second puts the
              // shape in hand with the present colour. The menu closes itself after a pick, so
              // nothing here touches the ring.
              setLastShape(shape);
              onInk({ tool: shape, color });
            }}
            open={ring === 'shapes'}
            onOpenChange={(open) => onRing(open ? 'shapes' : null)}
            buttonIcon={<ShapeIcon />}
            isCurrent={isShape(tool)}
          />
          <ToolButton
            name={translate('Eraser')}
            aria-pressed={tool === 'eraser'}
            onClick={() => onInk({ tool: 'eraser', color })}
          >
            <Eraser />
          </ToolButton>
          <RadialMenu
            label={translate('Colour')}
            items={markPalette.map(({ name, value }) => ({
              id: value,
              label: translate(name),
              swatch: value,
            }))}
            value={color}
            onPick={(picked) => onInk({ tool, color: picked })}
            open={ring === 'colour'}
            onOpenChange={(open) => onRing(open ? 'colour' : null)}
            buttonIcon={<i style={{ background: color }} />}
          />
        </ToolGroup>
        <ToolGroup label={translate('Slide')}>
          <ToolButton name={translate('Clear slide')} disabled={!isOpen} onClick={clear}>
            <Trash2 />
          </ToolButton>
          <ToolButton
            name={translate('Black screen')}
            title={translate('Black screen (B)')}
            aria-pressed={isBlack}
            disabled={!isOpen}
            onClick={() => session.present({ t: 'black', on: !isBlack })}
          >
            <MonitorOff />
          </ToolButton>
          <ToolButton
            name={translate('Slides')}
            title={translate('Slides (G)')}
            aria-pressed={isGrid}
            disabled={!isOpen}
            onClick={() => onGrid(!isGrid)}
          >
            <LayoutGrid />
          </ToolButton>
          {!nativeHost && (
            <ToolButton
              name={translate('Show on the TV')}
              title={translate('Show the slides on a second screen')}
              disabled={!isOpen}
              onClick={onTv}
            >
              <Tv />
            </ToolButton>
          )}
          <ToolButton
            name={translate('Save marked-up copy')}
            aria-busy={copying.isCopying || undefined}
            disabled={!hasMarks || copying.isCopying}
            onClick={copying.copy}
          >
            {copying.isCopying ? <Spinner /> : <FileDown />}
          </ToolButton>
        </ToolGroup>
      </ToolBar>
      {nativeHost?.display && !isFolded && <PhoneDisplayHint session={session} />}
    </div>
  );
}

/**
 * Says how to get the slides onto a second screen, or that they are there. It is drawn only under
 * a native host with a display and while the bar is unfolded. As a status, its change of text can
 * be read out when a screen comes or goes.
 */
function PhoneDisplayHint({ session }: { session: PresenterSession }) {
  // The session's store decides between the two messages. Only when nothing is shown does the
  // platform matter: Android has its own advice, and every other host gets the AirPlay one.
  const isShown = useStorePart(session.store, ({ isOnPhoneDisplay }) => isOnPhoneDisplay);
  return (
    <p role="status" className={classes(style.hint, text.muted)}>
      {isShown && <Tv />}
      {isShown
        ? translate('Showing on the TV')
        : nativeHost?.platform === 'android'
          ? translate(
              'Connect a screen by cable or wireless display (not Chromecast) to show the slides there.',
            )
          : translate('Connect a screen by cable or AirPlay to show the slides there.')}
    </p>
  );
}
