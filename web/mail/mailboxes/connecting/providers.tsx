/** Google and Microsoft, as people know them. */
import type { ConsentProvider } from '#shared/vocabulary/mailboxes.ts';
import { inEnglish } from '#shared/words.ts';

/** In the order of their buttons. */
export const oneClickProviders = ['google', 'microsoft'] as const satisfies readonly ConsentProvider[];

/**
 * Both records must have a name for each `ConsentProvider`, or the types do not check. This one
 * fits sentences about the company and its sign-in page.
 */
export const providerNames: Record<ConsentProvider, string> = {
  google: inEnglish('Google'),
  microsoft: inEnglish('Microsoft'),
};

/**
 * Names of the mail service rather than the company: `google` reads “Gmail” here but “Google”
 * above.
 */
export const providerMailNames: Record<ConsentProvider, string> = {
  google: inEnglish('Gmail'),
  microsoft: inEnglish('Microsoft 365 / Outlook'),
};

/** In the provider's own colours, on every theme. */
export function ProviderMark({ provider }: { provider: ConsentProvider }) {
  // With two providers, whatever is not `google` is drawn as Microsoft. A third one needs a branch
  // of its own, because the types would not ask for it here.
  return provider === 'google' ? <GoogleMark /> : <MicrosoftMark />;
}

/**
 * Drawn on a grid of 48 and scaled to 20 pixels. It is hidden from screen readers, so the text
 * beside it has to name the provider.
 */
function GoogleMark() {
  return (
    <svg viewBox="0 0 48 48" width="20" height="20" aria-hidden="true">
      <path
        fill="#4285F4"
        d="M45.1 24.5c0-1.6-.1-3.1-.4-4.5H24v8.5h11.8a10 10 0 0 1-4.4 6.6v5.5h7.1c4.2-3.8 6.6-9.5 6.6-16.1z"
      />
      <path
        fill="#34A853"
        d="M24 46c5.9 0 10.9-2 14.5-5.4l-7.1-5.5a13.2 13.2 0 0 1-19.6-6.9H4.5v5.7A22 22 0 0 0 24 46z"
      />
      <path
        fill="#FBBC05"
        d="M11.8 28.2a13.2 13.2 0 0 1 0-8.400v-5.700H4.500a22 22 0 0 0 0 19.800l7.3-5.700z"
      />
      <path
        fill="#EA4335"
        d="M24 10.700c3.2 0 6.1 1.1 8.4 3.300l6.3-6.300A21.2 21.2 0 0 0 24 2 22 22 0 0 0 4.5 14.100l7.3 5.700A13.2 13.2 0 0 1 24 10.700z"
      />
    </svg>
  );
}

/**
 * Four squares of 9 units, starting at 1 and 11, which leaves a gap of one unit between them.
 */
function MicrosoftMark() {
  return (
    <svg viewBox="0 0 21 21" width="20" height="20" aria-hidden="true">
      <path fill="#F25022" d="M1 1h9v9H1z" />
      <path fill="#7FBA00" d="M11 1h9v9h-9z" />
      <path fill="#00A4EF" d="M1 11h9v9H1z" />
      <path fill="#FFB900" d="M11 11h9v9h-9z" />
    </svg>
  );
}
