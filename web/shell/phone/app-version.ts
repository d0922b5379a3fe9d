import { App } from '@capacitor/app';

let version = '';

/** The version with its build, such as "1.4.0 (42)". Empty where the phone does not tell. */
export const appVersion = (): string => version;

export async function readAppVersion(): Promise<void> {
  const told = await App.getInfo().catch(() => null);
  version = told ? `${told.version} (${told.build})` : '';
}

export const appBuild = (): Promise<string | null> =>
  App.getInfo().then(
    ({ build }) => build || null,
    () => null,
  );
