import { App } from '@capacitor/app';
import { endOf } from './native-plugins.ts';

/** Whether the person has the app before them. A phone that does not say counts as if. */
export const isInFront = (): Promise<boolean> =>
  App.getState().then(
    ({ isActive }) => isActive,
    () => true,
  );

export async function whenInFront(): Promise<void> {
  const { promise, resolve } = Promise.withResolvers<void>();
  const end = endOf(App.addListener('appStateChange', ({ isActive }) => isActive && resolve()));
  if (await isInFront()) resolve();
  await promise;
  end();
}
