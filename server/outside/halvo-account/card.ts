import { html } from 'hono/html';

export type Content = ReturnType<typeof html>;

/** A page of one card, as the services around Halvo Varno have it. `sign`: their own, in place of their name alone. */
export function card(site: string, title: string, content: Content, sign = html`<span>${site}</span>`) {
  return html`<!doctype html>
    <html lang="en" data-theme="glass">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>${title} · ${site}</title>
        <link rel="icon" href="/brand/varno-logo-light.svg" />
        <link rel="stylesheet" href="/halvo-account/look.css" />
        <script>
          if (matchMedia('(prefers-color-scheme: dark)').matches) document.documentElement.dataset.theme = 'glassnight';
        </script>
      </head>
      <body>
        <main>
          <div class="card">
            <span class="wordmark">${sign}</span>
            <h1>${title}</h1>
            ${content}
          </div>
        </main>
      </body>
    </html>`;
}
