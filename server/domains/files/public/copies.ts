/** For areas that have something of their own made of files, such as the words in them. */
export { makePdf, QUICK_DOCUMENT_MS } from '../copies/documents.ts';
export { copyOf } from '../copies/kept-copies.ts';
export { askForCopy, copyMaker, makingSettled, startMaking } from '../copies/making.ts';
