/*
 * Bundles the launcher and its status hook for the app's frame.
 */
import type { FrameParts } from '#web/foundation/feature.ts';
import { SibboLauncher } from './public/sibbo-launcher.tsx';
import { useSibboStatus } from './queries.ts';

export const parts: FrameParts = { SibboLauncher, useSibboStatus };
