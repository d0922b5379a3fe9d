import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { translate } from '#web/foundation/words.ts';
import { markPalette } from '../public/pages/marks.ts';
import style from './markup.module.css';
import { MARK_SIZES, MARKUP_TOOLS, type Pencil } from './tools.ts';

type MarkupToolbarProps = { pencil: Pencil; onChange: (pencil: Pencil) => void };

/** What one draws with. A press leaves the focus where somebody types. */
export function MarkupToolbar({ pencil, onChange }: MarkupToolbarProps) {
  const choice = (isChosen: boolean, name: string, change: Partial<Pencil>) => ({
    ...keepFocusProps,
    type: 'button' as const,
    'aria-pressed': isChosen,
    'aria-label': name,
    title: name,
    onClick: () => onChange({ ...pencil, ...change }),
  });
  return (
    <div role="toolbar" aria-label={translate('Markup tools')} className={style.tools}>
      <div role="group" aria-label={translate('Tool')}>
        {MARKUP_TOOLS.map(({ tool, name, Icon }) => (
          <button key={tool} {...choice(tool === pencil.tool, translate(name), { tool })}>
            <Icon />
          </button>
        ))}
      </div>
      <div role="group" aria-label={translate('Colour')}>
        {markPalette.map(({ name, value: color }) => (
          <button key={color} {...choice(color === pencil.color, translate(name), { color })}>
            <i style={{ background: color }} />
          </button>
        ))}
      </div>
      <div role="group" aria-label={translate('Size')}>
        {MARK_SIZES.map(({ name, pixels }) => {
          const across = 4 + 1.5 * pixels;
          return (
            <button key={pixels} {...choice(pixels === pencil.pixels, translate(name), { pixels })}>
              <i className={style.dot} style={{ inlineSize: across, blockSize: across }} />
            </button>
          );
        })}
      </div>
    </div>
  );
}
