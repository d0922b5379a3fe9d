/*
 * Shows an age as text, with the full date as its title.
 */
import { agoText, formatDateTime } from '#web/foundation/format.ts';

export const SystemTime = ({ at }: { at: string }) => (
  <time dateTime={at} title={formatDateTime(at)}>
    {agoText(at)}
  </time>
);
