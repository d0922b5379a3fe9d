import { ApiError } from '#web/foundation/api.ts';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';

/** Why something on the board did not work. It leaves the focus where it is, unlike the notices of forms. */
export function BoardError({ error }: { error: unknown }) {
  if (!error) return null;
  return (
    <Notice kind="error">
      {error instanceof ApiError ? error.message : translate('That did not work. Try again.')}
    </Notice>
  );
}
