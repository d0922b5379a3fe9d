/*
 * Shows the choices of tool, colour and size, and keeps no state of its own. What is chosen comes
 * in as `pencil`, and a pick goes up through `onChange` as a new pencil, so the marks move only
 * when the parent passes that one back.
 */
import { translate } from '#web/foundation/words.ts';
import { ColourChoices, ToolBar, ToolChoices } from '../public/slides/tool-bar.tsx';
import style from './markup.module.css';
import { MARK_SIZES, MARKUP_TOOLS, type Pencil } from './tools.ts';

type MarkupToolbarProps = { pencil: Pencil; onChange: (pencil: Pencil) => void };

export function MarkupToolbar({ pencil, onChange }: MarkupToolbarProps) {
  // The spread keeps the other settings: a new colour leaves tool and size alone.
  const pick = (change: Partial<Pencil>) => onChange({ ...pencil, ...change });
  return (
    <ToolBar label={translate('Markup tools')} className={style.tools}>
      <ToolChoices
        label={translate('Tool')}
        choices={MARKUP_TOOLS.map(({ tool, name, Icon }) => ({
          id: tool,
          name: translate(name),
          sign: <Icon />,
        }))}
        chosen={pencil.tool}
        onPick={(tool) => pick({ tool })}
      />
      <ColourChoices chosen={pencil.color} onPick={(color) => pick({ color })} />
      <ToolChoices
        label={translate('Size')}
        choices={MARK_SIZES.map(({ name, pixels }) => {
          // Not the true width of the stroke: sizes of 2, 4 and 8 give dots 7, 10 and 16 pixels
          // across.
          const across = 4 + 1.5 * pixels;
          const sign = <span className={style.dot} style={{ inlineSize: across, blockSize: across }} />;
          return { id: pixels, name: translate(name), sign };
        })}
        chosen={pencil.pixels}
        onPick={(pixels) => pick({ pixels })}
      />
    </ToolBar>
  );
}
