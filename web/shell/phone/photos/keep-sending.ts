import { translate } from '#web/foundation/words.ts';
import { isIphone, quietly, VarnoPhotos, VarnoUpload } from '../native-plugins.ts';

let wasOn = false;
let lastPercent = 0;

/** Uploads go on while the app is in the background. Android shows how far they are. */
export async function keepSending({ active, percent }: { active: number; percent: number }): Promise<void> {
  const on = active > 0;
  const isSame = on === wasOn && (!on || isIphone || percent === lastPercent);
  if (isSame) return;
  wasOn = on;
  lastPercent = percent;
  if (isIphone) await quietly(VarnoPhotos.keepSending({ on }));
  else await quietly(VarnoUpload.keep({ on, title: titleOf(active, percent), percent }));
}

const titleOf = (count: number, n: number): string =>
  count > 1 ? translate('Sending {count} files · {n}%', { count, n }) : translate('Sending {n}%', { n });
