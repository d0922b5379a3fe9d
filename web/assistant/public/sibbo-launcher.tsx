import { onDemand } from '#web/foundation/on-demand.tsx';
import type { LauncherVariant } from '../launcher/launcher-button.tsx';
import { useSibboStatus } from '../queries.ts';
import type { SibboPlace } from '../talk/place.ts';

const SibboLauncherButton = onDemand(
  async () => (await import('../launcher/launcher-button.tsx')).SibboLauncherButton,
);

type SibboLauncherProps = {
  /** The conversation that it is asked about. */
  place?: SibboPlace | null;
  variant?: LauncherVariant;
};

/** Opens Sibbo. Nothing where Sibbo is not there for the person. */
export function SibboLauncher({ place = null, variant = 'fab' }: SibboLauncherProps) {
  const { data: status } = useSibboStatus();
  return status?.available ? <SibboLauncherButton {...{ status, place, variant }} /> : null;
}
