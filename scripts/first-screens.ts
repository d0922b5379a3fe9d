import type { Plugin, Rolldown } from 'vite';

/** Where people begin their day. The two share nearly all of their code. */
const SCREENS = ['web/work/my-work/my-work-page.tsx', 'web/tickets/inbox/inbox-page.tsx'];

/** Lets the first page name the files of these screens: found out by its scripts, they would come one round later. */
export const firstScreens: Plugin = {
  name: 'first-screens',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(html, { path, bundle = {} }) {
      if (path !== '/index.html') return [];
      const files = filesOf(bundle).filter((name) => !html.includes(name));
      return files.map((name) => ({
        tag: 'link',
        attrs: {
          rel: name.endsWith('.css') ? 'stylesheet' : 'modulepreload',
          crossorigin: true,
          href: `/${name}`,
        },
        injectTo: 'head' as const,
      }));
    },
  },
};

function filesOf(bundle: Rolldown.OutputBundle): string[] {
  const chunks = Object.values(bundle).filter((file) => file.type === 'chunk');
  const screens = chunks.filter(({ facadeModuleId }) =>
    SCREENS.some((screen) => facadeModuleId?.endsWith(screen)),
  );
  const needed = chunks.filter(
    (chunk) => screens.includes(chunk) || screens.some(({ imports }) => imports.includes(chunk.fileName)),
  );
  return needed.flatMap(({ fileName, viteMetadata }) => [fileName, ...(viteMetadata?.importedCss ?? [])]);
}
