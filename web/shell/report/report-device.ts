/** In this order: many browsers and systems also name others that they are compatible with. */
const BROWSERS = [
  ['Edge', /Edg\/(\d+)/],
  ['Chrome', /Chrome\/(\d+)/],
  ['Firefox', /Firefox\/(\d+)/],
  ['Safari', /Version\/(\d+).*Safari/],
] as const;
const SYSTEMS = [
  ['iOS', /iPhone|iPad/],
  ['Android', /Android/],
  ['macOS', /Mac OS X/],
  ['Windows', /Windows/],
  ['Linux', /Linux/],
] as const;

/** What a report from a browser or the desktop app says about it, for its English-speaking readers. */
export function reportDeviceLabel(userAgent = navigator.userAgent): string {
  const [browser] = BROWSERS.flatMap(([name, mark]) => {
    const version = mark.exec(userAgent)?.[1];
    return version ? [`${name} ${version}`] : [];
  });
  const system = SYSTEMS.find(([, mark]) => mark.test(userAgent))?.[0];
  return `${browser ?? 'A browser'} on ${system ?? 'another system'}`;
}
