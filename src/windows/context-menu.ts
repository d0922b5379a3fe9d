/** The right-click menu of the app's pages, and printing. */
import {
  BrowserWindow,
  type ContextMenuParams,
  clipboard,
  Menu,
  type MenuItemConstructorOptions,
  type WebContents,
} from 'electron';
import { fromApp } from '../app-pages.ts';
import { words } from '../words.ts';
import { mainWindow } from './main-window.ts';

type Clicked = Pick<
  ContextMenuParams,
  'isEditable' | 'misspelledWord' | 'dictionarySuggestions' | 'selectionText' | 'linkURL'
> & { editFlags: Pick<ContextMenuParams['editFlags'], 'canCut' | 'canPaste'> };

/**
 * Labels and effects are handed in, so contextMenuItems only builds a list and calls nothing of
 * Electron itself.
 */
type Actions = {
  copyLinkLabel: string;
  printSelectionLabel: string;
  replaceMisspelling: (suggestion: string) => void;
  copyLink: (url: string) => void;
  printSelection: (text: string) => void;
};

export function showContextMenu(page: WebContents, clicked: ContextMenuParams): void {
  const items = contextMenuItems(clicked, {
    copyLinkLabel: words('Copy link address'),
    printSelectionLabel: words('Print selection'),
    replaceMisspelling: (suggestion) => page.replaceMisspelling(suggestion),
    copyLink: (url) => void clipboard.writeText(url),
    printSelection,
  });
  // fromWebContents gives null where no window owns the page, while popup wants the window left
  // out in that case.
  Menu.buildFromTemplate(items).popup({ window: BrowserWindow.fromWebContents(page) ?? undefined });
}

export function contextMenuItems(clicked: Clicked, actions: Actions): MenuItemConstructorOptions[] {
  const { isEditable, editFlags, selectionText, linkURL } = clicked;
  // A selection of nothing but white space counts as none, for cutting, copying and printing
  // alike.
  const hasSelection = selectionText.trim() !== '';
  const suggestions = isEditable && clicked.misspelledWord ? clicked.dictionarySuggestions.slice(0, 5) : [];
  const groups: (MenuItemConstructorOptions | false)[][] = [
    suggestions.map((label) => ({ label, click: () => actions.replaceMisspelling(label) })),
    [
      isEditable && { role: 'cut', enabled: editFlags.canCut && hasSelection },
      (isEditable || hasSelection) && { role: 'copy', enabled: hasSelection },
      isEditable && { role: 'paste', enabled: editFlags.canPaste },
    ],
    [
      /^https?:\/\//i.test(linkURL) && {
        label: actions.copyLinkLabel,
        click: () => actions.copyLink(linkURL),
      },
    ],
    [{ role: 'selectAll' }],
    [
      hasSelection && {
        label: actions.printSelectionLabel,
        click: () => actions.printSelection(selectionText),
      },
    ],
  ];
  // Items whose condition failed are false and go first, then the groups left empty. Separators
  // come last, so none opens the menu or follows another. On plain text the groups hold 0, 0, 0, 1
  // and 0 items, and selectAll stands alone; an empty field leaves groups of 3 and 1 with one
  // separator between them.
  return groups
    .map((group) => group.filter((item) => item !== false))
    .filter((group) => group.length > 0)
    .flatMap((group, index) => (index > 0 ? [{ type: 'separator' }, ...group] : group));
}

/** Prints the page in front, if it is one of the app. */
export function printPage(): void {
  // When no window of the app has the focus, the main window is taken; if that is missing too,
  // nothing is printed.
  const page = (BrowserWindow.getFocusedWindow() ?? mainWindow())?.webContents;
  if (page && fromApp(page.getURL())) page.print();
}

/** Prints a text by itself, on a page that can do nothing but show it. */
function printSelection(text: string): void {
  const win = new BrowserWindow({
    show: false,
    webPreferences: { javascript: false, sandbox: true, contextIsolation: true, nodeIntegration: false },
  });
  // Without the encoding a '#' in the text would end the page early. The window is never shown, so
  // nobody could close it: it is destroyed once printing has ended, and also when loading fails.
  win.loadURL(`data:text/html;charset=utf-8,${encodeURIComponent(selectionPage(text))}`).then(
    () => win.webContents.print({}, () => win.destroy()),
    () => win.destroy(),
  );
}

const CHARACTERS: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };

/**
 * The characters are replaced in one pass, so the '&' of a new '&lt;' is not escaped again: 'a<b'
 * becomes 'a&lt;b'. pre-wrap keeps the line breaks and spaces of the selection, and the policy
 * lets the page use its inline style but load nothing.
 */
export function selectionPage(text: string): string {
  return `<!doctype html>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">
<style>
  @page { margin: 1.5cm }
  body { margin: 0; color: black; font: 11pt/1.45 system-ui; white-space: pre-wrap; overflow-wrap: anywhere }
</style>
<body>${text.replace(/[&<>]/g, (character) => CHARACTERS[character] ?? character)}</body>`;
}
