/** How a feature gives its pages and its parts of the frame to the shell. */
import type { ComponentType } from 'react';

/** A page, loaded when it is first opened. `path` is relative to `/app` for pages inside the frame. */
export type PageRoute = { path: string; page: () => Promise<ComponentType> };

/** The places of the frame that features fill, with what each place hands over. */
export type FramePlaces = {
  /** Mounted once beside the screens: dialogs, sheets, call views. Each decides itself when it shows. */
  overlay: object;
  /** Across the top of the main area, above the screen. */
  banner: object;
  /** Under the sidebar's main links and on the phone's Home. */
  speedDial: { compact?: boolean };
  /** The last link of the sidebar's team chat, or a row of the phone's Home. */
  chatLink: { phone?: boolean };
  /** The first items of the account menu. */
  accountMenu: { close: () => void };
  /** The assistant's button: in the corner of a wide window, floating on a phone. */
  launcher: { variant: 'corner' | 'fab' };
};

export type FrameParts = { readonly [Place in keyof FramePlaces]?: ComponentType<FramePlaces[Place]> };
