export type DesktopFile = {
  system: 'mac' | 'windows' | 'linux';
  arch: 'arm64' | 'x64' | 'any';
  /** `deb` for Debian and Ubuntu; anything else is what its system usually has. */
  kind: string;
  url: string;
};

/** GET /api/desktop/latest */
export type DesktopRelease = { available: boolean; version?: string; files: DesktopFile[] };
