import { build, type PreviewServer, preview } from 'vite';

/** Serves the page that shows every control. With `api`, a server answers what the page asks for. */
export async function serveKit(
  name: string,
  api?: string,
): Promise<{ address: string; server: PreviewServer }> {
  const site = {
    root: 'tests/kit-page',
    logLevel: 'error',
    build: { outDir: `../../.cache/${name}` },
  } as const;
  await build(site);
  const proxy = api ? { '/api': api } : undefined;
  const server = await preview({ ...site, preview: { host: '127.0.0.1', port: 0, proxy } });
  return { address: server.resolvedUrls?.local[0] ?? '', server };
}
