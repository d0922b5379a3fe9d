/** Message boxes. Tests read the open ones and press their buttons. */

type Open = { options: Electron.MessageBoxOptions; press: (button: number) => void };

export const openDialogs = new Set<Open>();

export const dialog = {
  /** The window that a box belongs to may stand before what the box says. */
  async showMessageBox(
    ...args: [Electron.BaseWindow, Electron.MessageBoxOptions] | [Electron.MessageBoxOptions]
  ): Promise<Electron.MessageBoxReturnValue> {
    const options = args.at(-1) as Electron.MessageBoxOptions;
    const { promise: response, resolve: press } = Promise.withResolvers<number>();
    const open = { options, press };
    openDialogs.add(open);
    await response;
    openDialogs.delete(open);
    return { response: await response, checkboxChecked: options.checkboxChecked ?? false };
  },
};
