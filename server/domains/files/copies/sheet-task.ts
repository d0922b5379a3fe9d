/** What sheet-process.ts is asked. It writes a spreadsheet that LibreOffice prints as people see it. */
export type SheetTask = {
  /** A table as text, or an OpenDocument spreadsheet. */
  kind: 'text' | 'workbook';
  path: string;
  to: string;
  /** Stands under a table of which only the beginning is shown. */
  more: string;
};
