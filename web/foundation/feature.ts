/**
 * How a feature gives its pages to the shell, which finds them by their file:
 *
 *     web/<feature>/routes.tsx    export const routes: FeaturePages = { pages: […] };
 *
 * It comes with the first load, so the pages themselves are given by `import()`.
 */
import type { ComponentType } from 'react';
import type { Me } from '#shared/records/me.ts';

export type FeaturePages = { pages?: readonly PageRoute[]; standalone?: readonly StandalonePage[] };

/** A page inside the frame, loaded when it is first opened. */
export type PageRoute = {
  /** Below `/app`: `tickets/:id`. */
  path: string;
  page: () => Promise<ComponentType>;
  /**
   * Asks for what the page shows first. When the app is opened at its address, this and the page itself are fetched before
   * it is known who is signed in. `params`: of the path.
   */
  ahead?: (params: Readonly<Record<string, string | undefined>>) => void;
  /** Fills the window and scrolls within itself, like a conversation or a board. */
  full?: boolean;
  /** Guests of an organization may open it too. */
  guests?: boolean;
};

/** A page of its own, without the frame, which anyone may open. */
export type StandalonePage = {
  path: `/${string}`;
  page: () => Promise<ComponentType<Visitor>>;
  /**
   * `who`: wait until it is known who is signed in. `signIn`: only for signed-in people; `useMe` works there. `nothing`:
   * the page stands all alone, and nobody asks who is there.
   */
  needs?: 'who' | 'signIn' | 'nothing';
};

/** `me` is null for those who are not signed in, and while that is not known yet. */
export type Visitor = { me: Me | null; refresh: () => Promise<void> };
