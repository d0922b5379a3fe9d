/*
 * A menu for choosing the text size of e-mails, with one radio item for each size in the shared
 * list. The current size comes from a hook and is the item marked as checked; picking one stores
 * it through setEmailTextSize.
 */
import { EMAIL_TEXT_SIZE_LABELS, EMAIL_TEXT_SIZES } from '#shared/vocabulary/signatures.ts';
import { inEnglish } from '#shared/words.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Menu } from '#web/foundation/ui/menu.tsx';
import { translate } from '#web/foundation/words.ts';
import { setEmailTextSize, useEmailTextSize } from '../public/text-size/queries.ts';

export function EmailTextSizeMenu() {
  const current = useEmailTextSize();
  return (
    <Menu
      trigger={(attributes) => (
        <IconButton
          size="sm"
          label={translate('Text size')}
          icon={<span aria-hidden="true">{inEnglish('Aa')}</span>}
          {...attributes}
        />
      )}
      items={(close) =>
        EMAIL_TEXT_SIZES.map((size) => (
          <button
            key={size}
            type="button"
            role="menuitemradio"
            aria-checked={size === current}
            onClick={() => {
              // The menu closes at once and does not wait for the size to be set.
              close();
              void setEmailTextSize(size);
            }}
          >
            {translate(EMAIL_TEXT_SIZE_LABELS[size])}
          </button>
        ))
      }
    />
  );
}
