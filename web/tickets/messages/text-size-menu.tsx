import { EMAIL_TEXT_SIZES, type EmailTextSize } from '#shared/vocabulary/signatures.ts';
import { inEnglish, wordKey } from '#shared/words.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Menu } from '#web/foundation/ui/menu.tsx';
import { translate } from '#web/foundation/words.ts';
import { setEmailTextSize, useEmailTextSize } from './queries.ts';

const LABELS = {
  small: wordKey('Small'),
  medium: wordKey('Medium'),
  large: wordKey('Large'),
  larger: wordKey('Larger'),
} as const satisfies Record<EmailTextSize, string>;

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
              close();
              void setEmailTextSize(size);
            }}
          >
            {translate(LABELS[size])}
          </button>
        ))
      }
    />
  );
}
