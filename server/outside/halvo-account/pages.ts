import { html } from 'hono/html';

type Choice = { id: string; name: string; email: string; about: string };

/** The page on which a demo person is chosen. */
export function choosePersonPage(tokens: string, state: string, people: readonly Choice[]) {
  return html`<!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>Halvo Account</title>
        <style>
          ${tokens}
          * { box-sizing: border-box; }
          body { margin: 0; min-height: 100dvh; display: grid; place-items: center; padding: var(--space-6) var(--space-4);
            background: var(--backdrop), var(--canvas); color: var(--text); font: var(--size-body) / var(--line-body) var(--font); }
          main { inline-size: min(420px, 100%); background: var(--surface); box-shadow: var(--shadow-dialog);
            border-radius: var(--radius-xl); padding: var(--space-8) var(--space-6) var(--space-5); }
          h1 { font-size: var(--size-title); line-height: var(--line-tight); margin: 0 0 var(--space-1); }
          p { margin: 0 0 var(--space-5); color: var(--text-2); }
          form { display: grid; gap: var(--space-1); }
          button { display: grid; text-align: start; font: inherit; color: inherit; background: none; border: 0; cursor: pointer;
            padding: var(--space-2) var(--space-3); border-radius: var(--radius-m); }
          button:hover { background: var(--fill-hover); }
          button:focus-visible { outline: 2px solid var(--focus); }
          b { font-weight: var(--weight-medium); }
          small { font-size: var(--size-small); color: var(--text-3); }
        </style>
      </head>
      <body>
        <main>
          <h1>Who are you today?</h1>
          <p>This server runs on your own computer, so its demo people need no password.</p>
          <form method="post" action="/halvo-account/sign-in">
            <input type="hidden" name="state" value="${state}" />
            ${people.map(
              ({ id, name, email, about }) =>
                html`<button name="person" value="${id}"><b>${name}</b><small>${about ? `${about} · ` : ''}${email}</small></button>`,
            )}
          </form>
        </main>
      </body>
    </html>`;
}
